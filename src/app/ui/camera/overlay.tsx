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
          className="modal-overlay fixed inset-0 z-65 flex flex-col bg-[#000] text-[#fff] outline-none"
        >
          <Radix.Title className="sr-only">Scan barcode</Radix.Title>
          <video
            id={scannerVideoElementId}
            autoPlay
            muted
            playsInline
            className="absolute inset-0 size-full object-cover"
          />
          <div className={cx(dark, 'relative flex-1')} />
          <div className="relative flex">
            <div className={cx(dark, 'flex-1')} />
            <div className="relative aspect-[1.6] w-[70vw] max-w-80">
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
              'relative flex flex-1 flex-col items-center justify-between pt-4 pb-[calc(2rem+env(safe-area-inset-bottom))]',
            )}
          >
            <p className="px-4 text-center text-sm font-medium [text-shadow:0_0_4px_#000]">
              {scan.continuous && 'Keep scanning — tap Done when finished'}
            </p>
            <Button size="large" className="min-w-36" onClick={cancelActiveScan}>
              {scan.continuous ? 'Done' : 'Cancel'}
            </Button>
          </div>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
