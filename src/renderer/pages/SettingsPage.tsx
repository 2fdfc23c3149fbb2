import { AiSections } from '../components/settings/AiSections';
import { AppearanceSection } from '../components/settings/AppearanceSection';
import { NotificationsSection } from '../components/settings/NotificationsSection';
import { Contents } from '../components/shared/layout/Contents';
import { Page } from '../components/shared/layout/Page';

/** What holds for the whole installation. Each section reads its own data and tells of its own failures. */
export function SettingsPage() {
  return (
    <Page title="Settings" purpose="These hold for all of your stories on this computer.">
      <Contents>
        <AiSections />
        <AppearanceSection />
        <NotificationsSection />
      </Contents>
    </Page>
  );
}
