import { Globe } from 'lucide-react';
import { ExternalLink } from '../../shell/externalLink.tsx';
import { Page } from '../../shell/page.tsx';
import { PUBLISHED_PAGES } from '../../shell/publishedPages.ts';
import { SyncStatusCard } from '../../shell/syncStatusCard.tsx';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import type { TourStep } from '../../shell/tours/tour.tsx';
import { isAndroidApp } from '../../shell/updater.ts';
import { cx, isMobileAppRuntime, look, PageHead } from '../../ui/index.ts';
import { AndroidUpdates, useAndroidUpdater } from './androidUpdates.tsx';
import { DesktopUpdates } from './desktopUpdates.tsx';
import { Tiles } from './tiles.tsx';

/** The About page: the version of the program, and its updates. */
export default function AboutPage() {
  const desktop = globalThis.orvekDesktop;
  return (
    <Page className="max-w-3xl!">
      <PageHead title="About" />
      <section className={cx(look.card, 'p-5')}>
        <Product />
      </section>
      {/* Empty on a till in a browser. */}
      <section className={cx(look.card, 'about-app-card space-y-6 p-5 empty:hidden phone:p-4')}>
        {desktop?.updater && <DesktopUpdates desktop={desktop} updater={desktop.updater} />}
        <AndroidUpdates />
        {isMobileAppRuntime() && <SyncStatusCard titled />}
      </section>
      <AboutOrvek />
      <SectionTour
        sectionKey="about"
        title="About"
        intro="The app's version and its update settings live on this screen. Come here when you report a problem, or to see whether you have the latest release."
        steps={ABOUT_TOUR_STEPS}
      />
    </Page>
  );
}

const ABOUT_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.about-app-card',
    title: 'App info & updates',
    body: "Your app version, build, and update settings live here — useful when reporting a bug or checking you're on the latest release.",
  },
];

function Product({ large }: { large?: boolean }) {
  return (
    <div className="flex items-center gap-3">
      <span
        aria-hidden="true"
        className={cx(
          'flex shrink-0 items-center justify-center rounded-md bg-accent font-semibold text-on-accent',
          large ? 'size-14 text-2xl' : 'size-10 text-lg',
        )}
      >
        O
      </span>
      <div>
        <div className={cx('font-semibold', large && 'text-lg')}>Orvek POS</div>
        <div className="text-sm text-ink-2">Point of Sale System for Small Businesses</div>
      </div>
    </div>
  );
}

function platformLabel(): string {
  if (isAndroidApp()) return 'Android App';
  if (isMobileAppRuntime()) return /iPhone|iPad|iPod/.test(navigator.userAgent) ? 'iOS App' : 'Android App';
  return globalThis.orvekDesktop ? 'Desktop App' : 'Web-based POS';
}

function AboutOrvek() {
  const version = useAndroidUpdater()?.currentVersion;
  const { site, terms, privacy, refunds } = PUBLISHED_PAGES;
  const facts: [string, string][] = [
    ['Developer', 'Vardelon'],
    ['Location', 'Philippines'],
    ['Released', 'May 2026'],
    ['Platform', platformLabel()],
    ...(version ? [['Version', version] as [string, string]] : []),
  ];
  const papers = [
    ['Terms & Conditions', terms],
    ['Privacy Policy', privacy],
    ['Refund Policy', refunds],
  ].filter(([, address]) => address);
  return (
    <section className={cx(look.card, 'divide-y divide-line px-5 phone:px-4 [&>*]:py-5')}>
      <div>
        <h2 className={cx(look.cardTitle, 'mb-4')}>About Orvek</h2>
        <Product large />
      </div>
      <div>
        <Tiles facts={facts} />
      </div>
      {(site || papers.length > 0) && (
        <div className="flex flex-col items-center gap-3 text-sm">
          {site && (
            <ExternalLink href={site} className={cx(look.button, look.plain, look.buttonMedium, 'rounded-full!')}>
              <Globe className="size-4" aria-hidden="true" />
              {site.replace(/^https?:\/\/(www\.)?|\/$/g, '')}
            </ExternalLink>
          )}
          <p className="text-center">
            {papers.map(([name, address], at) => (
              <span key={name}>
                {at > 0 && ' · '}
                <ExternalLink href={address} className={look.link}>
                  {name}
                </ExternalLink>
              </span>
            ))}
          </p>
        </div>
      )}
      <footer className="text-center text-xs text-ink-3">
        <p>© 2026 Vardelon. All rights reserved.</p>
        <p>
          Orvek and its logo belong to Vardelon. Some parts belong to others: see{' '}
          <a href="/licenses.txt" target="_blank" rel="noopener" className="underline">
            their licenses
          </a>
          .
        </p>
        <p>You may use this program under its terms. You may not copy or resell it.</p>
      </footer>
    </section>
  );
}
