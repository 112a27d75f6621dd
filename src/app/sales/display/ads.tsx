import { type CSSProperties, type ReactNode, useEffect, useMemo, useState } from 'react';
import type { CustomerDisplayAd } from '../../../domain/sales/customerDisplay.ts';
import { cx } from '../../ui/index.ts';

type Slide = Pick<CustomerDisplayAd, 'id' | 'imageData' | 'mediaType' | 'caption'> & Partial<CustomerDisplayAd>;

const BUILT_IN: readonly Slide[] = [
  { id: -1, imageData: '/builtin-ad-green.png', mediaType: 'image', caption: 'Orvek POS' },
  { id: -2, imageData: '/builtin-ad-white.png', mediaType: 'image', caption: 'Orvek POS' },
];

const SLIDE_MS = 6000;
const FADE_MS = 500;
const LONGEST_VIDEO_S = 30;

/** Shows the built-in ads and those of the shop, one after the other. `children` are drawn on top of them. */
export function Ads({ ads, children }: { ads: readonly CustomerDisplayAd[]; children?: ReactNode }) {
  const slides = useMemo(() => [...BUILT_IN, ...ads], [ads]);
  const [turn, setTurn] = useState(0);
  const at = turn % slides.length;
  const slide = slides[at]!;
  const [shown, setShown] = useState<{ slide: Slide; before?: Slide }>({ slide });
  if (shown.slide !== slide) setShown({ slide, before: shown.slide.id === slide.id ? shown.before : shown.slide });

  const isVideo = slide.mediaType === 'video';
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed list of ads restarts the timer
  useEffect(() => {
    if (isVideo) return;
    const timer = setTimeout(() => setTurn(turn + 1), SLIDE_MS);
    return () => clearTimeout(timer);
  }, [turn, isVideo, slides]);

  const { before } = shown;
  useEffect(() => {
    if (!before) return;
    const timer = setTimeout(() => setShown((now) => ({ slide: now.slide })), FADE_MS);
    return () => clearTimeout(timer);
  }, [before]);

  return (
    <section aria-label="Ads" className="relative min-w-0 flex-1 portrait:h-[36%] portrait:flex-none">
      {(before ? [before, slide] : [slide]).map((each) => (
        <div
          key={each.id}
          className={cx(
            'absolute inset-0',
            before &&
              (each === slide ? 'animate-[orvek-ad-fade-in_0.5s_both]' : 'animate-[orvek-ad-fade-out_0.5s_both]'),
          )}
        >
          {/* A video that is fading out must not end the ad that has replaced it. */}
          <AdSlide ad={each} onEnd={() => each === slide && setTurn(turn + 1)} />
        </div>
      ))}
      <div className="absolute inset-x-0 bottom-4 flex justify-center gap-2 phone:bottom-2" aria-hidden="true">
        {slides.map(({ id }) => (
          <span key={id} className={cx('size-2.5 rounded-full', id === slide.id ? 'bg-ink' : 'bg-ink/35')} />
        ))}
      </div>
      {children}
    </section>
  );
}

function AdSlide({ ad, onEnd }: { ad: Slide; onEnd: () => void }) {
  if (ad.mediaType === 'text') return <TextAd ad={ad} />;
  if (ad.mediaType === 'video') {
    return (
      <video
        muted
        autoPlay
        playsInline
        src={ad.imageData}
        className="size-full object-contain"
        onEnded={onEnd}
        // Go on to the next ad, because a video that can't be played would never end.
        onError={onEnd}
        onTimeUpdate={({ currentTarget }) => currentTarget.currentTime > LONGEST_VIDEO_S && onEnd()}
      />
    );
  }
  return <img src={ad.imageData} alt={ad.caption || 'Ad'} className="size-full object-contain" />;
}

export type TextAdLines = Partial<
  Pick<CustomerDisplayAd, 'textEyebrow' | 'textHeadline1' | 'textHeadline2' | 'textSubtext'>
>;

/** An ad without a picture: white letters on a gradient. `small` fits the letters to the box instead of the window. */
export function TextAd({ ad, small }: { ad: TextAdLines; small?: boolean }) {
  const size = (share: number, least: number, most: number): CSSProperties => ({
    fontSize: small ? `max(12px, ${share * 2}cqw)` : `clamp(${least}px, ${share}vw, ${most}px)`,
  });
  return (
    <div className="@container size-full">
      <div className="text-ad flex size-full flex-col items-center justify-center p-[5%] text-center">
        {ad.textEyebrow && (
          <span className="mb-[0.6em] font-semibold tracking-[0.2em] uppercase" style={size(1.5, 12, 20)}>
            {ad.textEyebrow}
          </span>
        )}
        {[ad.textHeadline1, ad.textHeadline2].map(
          (line, at) =>
            line && (
              // biome-ignore lint/suspicious/noArrayIndexKey: the two lines never change places
              <span key={at} className="leading-[1.12] font-extrabold" style={size(3.4, 22, 58)}>
                {line}
              </span>
            ),
        )}
        {ad.textSubtext && (
          <span className="mt-[1em] text-balance" style={size(1.6, 13, 22)}>
            {ad.textSubtext}
          </span>
        )}
      </div>
    </div>
  );
}
