import { Dialog as Radix } from 'radix-ui';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { Button, cx, Dialog, look, scrollBehavior } from '../../ui/index.ts';
import { placeCard } from './placement.ts';

export interface TourStep {
  /** The CSS selector of the explained element. If there is none on the page, the card is in the middle. */
  target: string;
  title: string;
  body: string;
}

/** A modal guide: first a greeting, then one card for each step. */
export function Tour({
  title,
  intro,
  steps,
  onFinish,
}: {
  title: string;
  intro: ReactNode;
  steps: readonly TourStep[];
  /** Called after the last step, or when somebody skips the rest. */
  onFinish: () => void;
}) {
  const [at, setAt] = useState(0);
  const step = steps[at - 1];
  if (step) return <CoachMark step={step} at={at} count={steps.length} onStep={setAt} onFinish={onFinish} />;
  return (
    <Dialog
      title={title}
      beside={<Skip onClick={onFinish} />}
      stays
      onClose={onFinish}
      foot={
        <Button kind="main" className="w-full" autoFocus onClick={() => setAt(1)}>
          Show me around
        </Button>
      }
    >
      {intro}
    </Dialog>
  );
}

const Skip = ({ onClick }: { onClick: () => void }) => (
  <Button kind="link" className="mr-2" onClick={onClick}>
    Skip
  </Button>
);

function CoachMark({
  step,
  at,
  count,
  onStep,
  onFinish,
}: {
  step: TourStep;
  at: number;
  count: number;
  onStep: (at: number) => void;
  onFinish: () => void;
}) {
  const card = useRef<HTMLDivElement>(null);
  const target = useRectOf(step.target);
  const [height, setHeight] = useState(0);
  useLayoutEffect(() => setHeight(card.current?.offsetHeight ?? 0));
  const place = target && placeCard(target, { width: innerWidth, height: innerHeight }, height);
  return (
    <Radix.Root open onOpenChange={(open) => !open && onFinish()}>
      <Radix.Portal>
        <Radix.Overlay className={cx('modal-overlay fixed inset-0 z-50', !target && 'bg-[rgb(10_15_20/0.68)]')}>
          {target && (
            <div
              className="fixed rounded-[10px] border-2 border-accent shadow-[0_0_0_9999px_rgb(10_15_20/0.68)]"
              style={{
                top: target.top - RING,
                left: target.left - RING,
                width: target.width + 2 * RING,
                height: target.height + 2 * RING,
              }}
            />
          )}
        </Radix.Overlay>
        <Radix.Content
          ref={card}
          className={cx(
            'fixed z-50 w-80 rounded-lg bg-surface p-4 shadow-floating outline-none',
            !place && 'top-1/2 left-1/2 -translate-1/2',
          )}
          style={place}
          onPointerDownOutside={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => event.preventDefault()}
        >
          <div className="flex items-center justify-between">
            <span className="money text-xs font-semibold text-ink-3 uppercase">{`Step ${at} of ${count}`}</span>
            <Skip onClick={onFinish} />
          </div>
          <Radix.Title className={look.dialogTitle}>{step.title}</Radix.Title>
          <Radix.Description className="mt-1 text-sm text-ink-2">{step.body}</Radix.Description>
          <div className="mt-4 flex justify-end gap-2">
            {at > 1 && <Button onClick={() => onStep(at - 1)}>Back</Button>}
            <Button kind="main" autoFocus onClick={() => (at < count ? onStep(at + 1) : onFinish())}>
              {at < count ? 'Next' : 'Done'}
            </Button>
          </div>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}

/** The space between the ring and its target, in pixels. */
const RING = 8;

/** Scrolls an element into view and returns its position. Undefined if it is not on the page. */
function useRectOf(selector: string): DOMRect | undefined {
  const [rect, setRect] = useState<DOMRect>();
  useLayoutEffect(() => {
    const element = document.querySelector(selector);
    const measure = () => setRect(element ? rectOf(element) : undefined);
    measure();
    const { top, bottom } = (element && rectOf(element)) ?? { top: 0, bottom: 0 };
    if (top < 0 || bottom > innerHeight) element?.scrollIntoView({ behavior: scrollBehavior(), block: 'center' });
    window.addEventListener('resize', measure);
    // Capture the scroll events of all elements.
    window.addEventListener('scroll', measure, true);
    return () => {
      window.removeEventListener('resize', measure);
      window.removeEventListener('scroll', measure, true);
    };
  }, [selector]);
  return rect;
}

/**
 * The position of an element. Some groups have no box of their own on the phone; for these it is the area of their
 * parts.
 */
function rectOf(element: Element): DOMRect | undefined {
  if (element.getClientRects().length > 0) return element.getBoundingClientRect();
  const parts = document.createRange();
  parts.selectNodeContents(element);
  const rect = parts.getBoundingClientRect();
  return rect.width > 0 ? rect : undefined;
}
