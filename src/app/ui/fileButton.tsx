import { useRef } from 'react';
import { Button, type ButtonProps } from './button.tsx';

/**
 * Opens the system's file chooser: `<FileButton accept="image/*" label="Logo" onFile={upload}>Choose file</FileButton>`
 */
export function FileButton({
  accept,
  label,
  onFile,
  ...rest
}: Omit<ButtonProps, 'onClick'> & {
  accept: string;
  /** The purpose of the file, for screen readers. */
  label: string;
  onFile: (file: File) => unknown;
}) {
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <>
      <input
        ref={chooser}
        type="file"
        hidden
        accept={accept}
        aria-label={label}
        onChange={({ target }) => {
          const file = target.files?.[0];
          // Without this, choosing the same file again would do nothing.
          target.value = '';
          if (file) onFile(file);
        }}
      />
      <Button onClick={() => chooser.current?.click()} {...rest} />
    </>
  );
}
