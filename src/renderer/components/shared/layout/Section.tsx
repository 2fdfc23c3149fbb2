import { createContext, type ReactNode, use, useId } from 'react';

const IsInSection = createContext(false);

/** A part of a page under its heading. One that stands inside another gets the smaller heading by itself. */
export function Section({
  title,
  named: inSerif = false,
  minor = false,
  note,
  actions,
  children,
}: {
  title: string;
  /** The title is the author's own words, and stands in the serif. */
  named?: boolean;
  /** Gets the smaller heading although no section is around it: for one in a card. */
  minor?: boolean;
  /** One line under the heading. */
  note?: ReactNode;
  actions?: ReactNode;
  children: ReactNode;
}) {
  const id = useId();
  const isInner = use(IsInSection) || minor;
  const Heading = isInner ? 'h3' : 'h2';
  return (
    <section aria-labelledby={id} className={isInner ? 'space-y-2' : 'space-y-3'}>
      <header className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2">
        <div className="min-w-0 grow basis-40">
          <Heading
            id={id}
            className={`font-semibold wrap-anywhere text-text-strong ${inSerif ? 'font-serif' : ''} ${isInner ? 'text-base' : 'text-xl'}`}
          >
            {title}
          </Heading>
          {note && <p className="text-sm wrap-anywhere text-muted">{note}</p>}
        </div>
        {actions && <div className="flex flex-wrap items-center gap-2">{actions}</div>}
      </header>
      <IsInSection value={true}>{children}</IsInSection>
    </section>
  );
}
