import { pictures } from '../../../domain/pictures.ts';
import { EmojiText, PictureField } from '../../ui/index.ts';
import { Photo } from '../photo.tsx';

/** Chooses the photo that a product's tile shows on the till. */
export function ProductPhoto({
  photo,
  onChange,
}: {
  photo: string | null | undefined;
  onChange: (photo: string | null) => void;
}) {
  return (
    <PictureField
      className="col-span-full"
      label="Product Photo (optional — used by Grid view on the Sell screen)"
      rule={pictures.productPhoto}
      picture={photo}
      onChange={onChange}
      preview={photo && <Photo src={photo} className="size-full rounded-md border border-line object-cover" />}
      choose="Choose photo"
      remove="✕ Remove photo"
      none="No photo"
    >
      <EmojiText>
        ⚠ Large photos can slow the app down. Orvek resizes every photo automatically on upload, but a huge source file
        (10–20MB, common straight off a phone camera) still takes a moment to process — a photo under 5MB works best.
      </EmojiText>
    </PictureField>
  );
}
