import type { PictureRule } from '../../domain/pictures.ts';

export interface Picture {
  dataUrl: string;
  bytes: number;
}

/** Makes a picture small enough for the server. The messages of its errors can be shown to people. */
export async function shrinkPicture(file: Blob, rule: PictureRule): Promise<Picture> {
  if (rule.keeps && KEPT_TYPES.includes(file.type) && dataUrlLength(file) <= rule.limit) {
    return { dataUrl: await readAsDataUrl(file), bytes: file.size };
  }
  const image = await createImageBitmap(file).catch(() => {
    throw new Error("Couldn't read that image — try a different file.");
  });
  try {
    // A long screenshot is easier to read at a low quality than at a small width.
    for (let width = rule.width; width >= SMALLEST; width = Math.round(width * 0.75)) {
      const canvas = draw(image, width, rule);
      for (let quality = rule.quality ?? 0.85; quality > 0.3; quality -= 0.1) {
        const dataUrl = canvas.toDataURL(rule.keeps ? 'image/webp' : 'image/jpeg', quality);
        if (dataUrl.length <= rule.limit) return { dataUrl, bytes: Math.round(lengthOfData(dataUrl) * 0.75) };
      }
    }
  } finally {
    image.close();
  }
  throw new Error('This image is too large and could not be made small enough. Crop it to the part you need.');
}

const KEPT_TYPES = ['image/png', 'image/jpeg', 'image/webp'];
const SMALLEST = 80;

function draw(image: ImageBitmap, most: number, { square, keeps }: PictureRule): HTMLCanvasElement {
  const side = Math.min(image.width, image.height);
  const from = square ? { width: side, height: side } : image;
  const scale = square ? most / side : Math.min(1, most / from.width);
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(from.width * scale));
  canvas.height = Math.max(1, Math.round(from.height * scale));
  const surface = canvas.getContext('2d');
  if (!surface) throw new Error('This browser can’t make the image smaller. Choose a smaller one.');
  if (!keeps) {
    // Without a background, transparent parts would turn black.
    surface.fillStyle = 'white';
    surface.fillRect(0, 0, canvas.width, canvas.height);
  }
  surface.imageSmoothingQuality = 'high';
  const [left, top] = [(image.width - from.width) / 2, (image.height - from.height) / 2];
  surface.drawImage(image, left, top, from.width, from.height, 0, 0, canvas.width, canvas.height);
  return canvas;
}

const headOf = (type: string) => `data:${type};base64,`.length;
const dataUrlLength = ({ size, type }: Blob) => headOf(type) + Math.ceil(size / 3) * 4;
const lengthOfData = (dataUrl: string) => dataUrl.length - dataUrl.indexOf(',') - 1;

export function readAsDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(new Error("Couldn't read that file — try a different one."));
    reader.readAsDataURL(file);
  });
}
