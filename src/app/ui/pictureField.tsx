import { type ReactNode, useState } from 'react';
import { formatBytes, type PictureRule } from '../../domain/pictures.ts';
import { useAct } from './act.ts';
import { Button } from './button.tsx';
import { look } from './classes.ts';
import { LabelText } from './fields.tsx';
import { FileButton } from './fileButton.tsx';
import { shrinkPicture } from './shrinkPicture.ts';
import { ErrorLine } from './text.tsx';

/**
 * A field for a picture that is saved with a record. It makes the chosen picture small enough for the server, or shows
 * why that failed. For pictures that are sent at once, use `FileButton` and `shrinkPicture`.
 *
 *     <PictureField label="Store Logo" rule={pictures.logo} picture={logo} onChange={setLogo} />
 */
export function PictureField({
  label,
  rule,
  picture,
  onChange,
  preview,
  alt = '',
  choose = 'Choose file',
  remove = '✕ Remove',
  removeTitle,
  none = 'No image',
  className,
  children,
}: {
  label: string;
  /** One of `pictures`. */
  rule: PictureRule;
  /** The picture as a URL. Empty if there is none. */
  picture: string | null | undefined;
  /** Called with null when the picture is removed. */
  onChange: (picture: string | null) => void;
  /** Shown in place of the picture. */
  preview?: ReactNode;
  /** A description of the picture for screen readers. */
  alt?: string;
  choose?: string;
  remove?: string;
  removeTitle?: string;
  none?: ReactNode;
  className?: string;
  /** A hint about the picture. */
  children?: ReactNode;
}) {
  const { sizes, error, chooser, removePicture } = usePicture({ label, rule, onChange });
  return (
    <div className={className}>
      <span className={look.label}>
        <LabelText>{label}</LabelText>
      </span>
      <div className="flex gap-4">
        <div className="size-22 shrink-0 overflow-hidden rounded-md">
          {picture ? (
            (preview ?? <img src={picture} alt={alt} className="size-full border border-line object-contain" />)
          ) : (
            <div className="flex size-full items-center justify-center rounded-md border border-dashed border-line-strong p-1 text-center text-xs text-ink-3">
              {none}
            </div>
          )}
        </div>
        <div className="min-w-0 space-y-2">
          <div className="flex flex-wrap gap-2">
            <FileButton size="small" {...chooser}>
              {choose}
            </FileButton>
            {picture && (
              <Button kind="quiet" size="small" title={removeTitle} onClick={removePicture}>
                {remove}
              </Button>
            )}
          </div>
          {error && <ErrorLine>{error}</ErrorLine>}
          {sizes && (
            <p role="status" className="money text-sm text-good">
              {sizes}
            </p>
          )}
          {children && <div className="text-xs text-ink-3">{children}</div>}
        </div>
      </div>
    </div>
  );
}

/**
 * The logic of `PictureField`, for a field with another layout: `<FileButton {...chooser}>Choose file</FileButton>`.
 */
export function usePicture({
  label,
  rule,
  onChange,
}: {
  label: string;
  rule: PictureRule;
  onChange: (picture: string | null) => void;
}) {
  const [sizes, setSizes] = useState('');
  const { isBusy, error, act, forgetError } = useAct();

  async function take(file: File) {
    setSizes('');
    const { dataUrl, bytes } = await shrinkPicture(file, rule);
    if (bytes !== file.size) setSizes(`Resized automatically: ${formatBytes(file.size)} → ${formatBytes(bytes)}`);
    onChange(dataUrl);
  }

  function removePicture() {
    setSizes('');
    forgetError();
    onChange(null);
  }

  const chooser = {
    accept: 'image/png,image/jpeg,image/jpg,image/webp',
    label,
    busy: isBusy && 'Resizing…',
    onFile: (file: File) => act(() => take(file)),
  };
  return { sizes, error, chooser, removePicture };
}
