import { ShelvesSection } from '../components/exchange/ShelvesSection';
import { TakeItWithYouSection } from '../components/exchange/TakeItWithYouSection';
import { AiSections } from '../components/settings/AiSections';
import { AppearanceSection } from '../components/settings/AppearanceSection';
import { DoctorSection } from '../components/settings/health/DoctorSection';
import { ModelReportSection } from '../components/settings/models/ModelReportSection';
import { NotificationsSection } from '../components/settings/NotificationsSection';
import { SupportSection } from '../components/settings/SupportSection';
import { StorageSection } from '../components/settings/storage/StorageSection';
import { ReleaseSection } from '../components/settings/updates/ReleaseSection';
import { Contents } from '../components/shared/layout/Contents';
import { Page } from '../components/shared/layout/Page';

/** What holds for the whole installation. Each section reads its own data and tells of its own failures. */
export function SettingsPage() {
  return (
    <Page title="Settings" purpose="These hold for all of your stories on this computer.">
      <Contents>
        <AiSections />
        <ModelReportSection />
        <AppearanceSection />
        <NotificationsSection />
        <TakeItWithYouSection />
        <ShelvesSection />
        <StorageSection />
        <DoctorSection />
        <ReleaseSection />
        <SupportSection />
      </Contents>
    </Page>
  );
}
