import { Dialog as Radix } from 'radix-ui';
import { useEffect } from 'react';
import { Button } from '../button.tsx';
import { cx } from '../classes.ts';
import { cancelActiveScan, scannerVideoElementId, useActiveScan } from './scan.ts';

/**
 * The picture of the camera during a scan. It covers everything but toasts, which show what was found. Rendered once in
 * the page.
 */
export function BarcodeScannerOverlay() {
  const scan = useActiveScan();
  useEffect(() => {
    // The Back button of the phone leaves the screen that needs the code.
    window.addEventListener('popstate', cancelActiveScan);
    return () => window.removeEventListener('popstate', cancelActiveScan);
  }, []);
  if (!scan) return null;
  const dark = 'bg-[#000]/35';
  return (
    // Use a dialog, because the scan may start in another dialog. That one stays open, and Escape ends only the scan.
    <Radix.Root open onOpenChange={cancelActiveScan}>
      <Radix.Portal>
        <Radix.Content
          aria-describedby={undefined}
          // Equal rows keep the frame in the middle of the picture, because only a code there counts.
          className="modal-overlay fixed inset-0 z-65 grid grid-rows-[1fr_min(12.5rem,43.75vw,100%-7rem)_1fr] bg-[#000] text-[#fff] outline-none"
        >
          <Radix.Title className="sr-only">Scan barcode</Radix.Title>
          <video
            id={scannerVideoElementId}
            autoPlay
            muted
            playsInline
            className="absolute inset-0 size-full object-cover"
          />
          <div className={cx(dark, 'relative')} />
          <div className="relative flex">
            <div className={cx(dark, 'flex-1')} />
            <div className="relative aspect-[1.6] h-full">
              {/* Darkens the area outside of the rounded corners. */}
              <div className="absolute inset-0 overflow-hidden">
                <div className="size-full rounded-lg shadow-[0_0_0_2rem_rgb(0_0_0/0.35)]" />
              </div>
              <div className="absolute inset-0 rounded-lg border-3 border-[#fff]" />
            </div>
            <div className={cx(dark, 'flex-1')} />
          </div>
          <div
            className={cx(
              dark,
              'relative flex flex-col items-center justify-between pt-4 pb-[calc(2rem+env(safe-area-inset-bottom))] low:py-2',
            )}
          >
            <p className="px-4 text-center text-sm font-medium [text-shadow:0_0_4px_#000]">
              {scan.continuous ? 'Keep scanning — tap Done when finished' : 'Hold the barcode in the middle'}
            </p>
            <Button
              size="large"
              className="min-w-36 low:absolute low:right-[calc(1rem+env(safe-area-inset-right))] low:bottom-[calc(1rem+env(safe-area-inset-bottom))]"
              onClick={cancelActiveScan}
            >
              {scan.continuous ? 'Done' : 'Cancel'}
            </Button>
          </div>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
