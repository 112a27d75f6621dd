import { type ChangeEvent, useRef, useState } from 'react';
import { Button, cx, ErrorLine, look, Text } from '../../ui/index.ts';
import { Photo } from '../photo.tsx';

/** The picture that the terminal's tiles show. `undefined` and null are "none". */
export function ProductPhoto({
  photo,
  onChange,
}: {
  photo: string | null | undefined;
  onChange: (photo: string | null) => void;
}) {
  const picker = useRef<HTMLInputElement>(null);
  const [sizes, setSizes] = useState('');
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');

  async function pick({ target }: ChangeEvent<HTMLInputElement>) {
    const file = target.files?.[0];
    // So that the same file can be picked again.
    target.value = '';
    if (!file) return;
    setError('');
    setBusy(true);
    try {
      const resized = await resizeProductPhoto(file);
      setSizes(`Resized automatically: ${formatBytes(file.size)} → ${formatBytes(resized.bytes)}`);
      onChange(resized.dataUrl);
    } catch {
      setError("Couldn't read that image — try a different file.");
    } finally {
      setBusy(false);
    }
  }

  return (
    <div className="col-span-full">
      <div className="mb-1.5 flex flex-wrap items-baseline gap-x-2">
        <span className={cx(look.label, 'mb-0!')}>Product Photo</span>
        <span className={look.hint}>(optional — used by Grid view on the Sell screen)</span>
      </div>
      <div className="flex gap-4">
        {photo ? (
          <Photo src={photo} className="size-22 shrink-0 rounded-md border border-line object-cover" />
        ) : (
          <div className="flex size-22 shrink-0 items-center justify-center rounded-md border border-dashed border-line-strong text-xs text-ink-3">
            No photo
          </div>
        )}
        <div className="min-w-0 space-y-2">
          <div className="flex flex-wrap gap-2">
            <input
              ref={picker}
              type="file"
              hidden
              accept="image/png,image/jpeg,image/jpg,image/webp"
              aria-label="Product Photo"
              onChange={pick}
            />
            <Button size="small" busy={busy && 'Resizing…'} onClick={() => picker.current?.click()}>
              Choose photo
            </Button>
            {photo && (
              <Button
                kind="quiet"
                size="small"
                onClick={() => {
                  setSizes('');
                  onChange(null);
                }}
              >
                ✕ Remove photo
              </Button>
            )}
          </div>
          {error && <ErrorLine>{error}</ErrorLine>}
          {sizes && <p className="money text-sm text-good">{sizes}</p>}
          <p className="text-xs text-ink-3">
            <Text>
              ⚠ Large photos can slow the app down. Orvek resizes every photo automatically on upload, but a huge source
              file (10–20MB, common straight off a phone camera) still takes a moment to process — a photo under 5MB
              works best.
            </Text>
          </p>
        </div>
      </div>
    </div>
  );
}

const PHOTO_SIDE = 160;
const DATA_URL_HEAD = 'data:image/jpeg;base64,'.length;

/** The largest square from the middle, small enough to travel with every list of products. */
async function resizeProductPhoto(file: File): Promise<{ dataUrl: string; bytes: number }> {
  const image = await createImageBitmap(file);
  const side = Math.min(image.width, image.height);
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = PHOTO_SIDE;
  const surface = canvas.getContext('2d');
  if (!surface) throw new Error('No surface to draw on.');
  // What is transparent would turn black.
  surface.fillStyle = 'white';
  surface.fillRect(0, 0, PHOTO_SIDE, PHOTO_SIDE);
  surface.imageSmoothingQuality = 'high';
  const [left, top] = [(image.width - side) / 2, (image.height - side) / 2];
  surface.drawImage(image, left, top, side, side, 0, 0, PHOTO_SIDE, PHOTO_SIDE);
  image.close();
  const dataUrl = canvas.toDataURL('image/jpeg', 0.78);
  return { dataUrl, bytes: Math.round((dataUrl.length - DATA_URL_HEAD) * 0.75) };
}

function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 * 1024) return `${(bytes / 1024).toFixed(1)} KB`;
  return `${(bytes / 1024 / 1024).toFixed(2)} MB`;
}
