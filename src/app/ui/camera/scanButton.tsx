import { Camera } from 'lucide-react';
import { useState } from 'react';
import { Button, type ButtonProps } from '../button.tsx';
import { cx } from '../classes.ts';
import { refusalMessage } from '../errors.ts';
import { canCameraScan, scanBarcodeOnce } from './scan.ts';

/** The camera button beside a barcode field. Hidden if the camera can't be used here. */
export function ScanIconButton({ title, className, ...rest }: ButtonProps & { title: string }) {
  if (!canCameraScan()) return null;
  return (
    <Button kind="quiet" size="icon" title={title} aria-label={title} className={cx('shrink-0', className)} {...rest}>
      <Camera className="size-5" />
    </Button>
  );
}

/**
 * The action of a `ScanIconButton` beside a field: it scans a code and passes it on, or returns the error to show at
 * the field.
 */
export function useFieldScan(onCode: (code: string) => void): { scan: () => Promise<void>; error: string } {
  const [error, setError] = useState('');
  async function scan() {
    setError('');
    try {
      const code = await scanBarcodeOnce();
      if (code) onCode(code);
    } catch (reason) {
      setError(refusalMessage(reason));
    }
  }
  return { scan, error };
}
