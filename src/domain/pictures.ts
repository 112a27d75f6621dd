/** What a picture may be at most, and how it is made so. */
export interface PictureRule {
  /** Of the data URL, in characters: what the server takes. */
  limit: number;
  /** Pixels. A wider picture is made smaller. */
  width: number;
  /** The largest square from its middle. */
  square?: boolean;
  /** To begin with, 0 to 1. It is lowered as far as the limit asks for. */
  quality?: number;
  /** A picture within the limit stays as it is: a logo keeps its clear background, a QR code its sharp edges. */
  keeps?: boolean;
}

export const pictures = {
  productPhoto: { limit: 100_000, width: 160, square: true, quality: 0.78 },
  logo: { limit: 500_000, width: 600, keeps: true },
  qrCode: { limit: 500_000, width: 1000, keeps: true },
  ad: { limit: 1_400_000, width: 1200 },
  problemReport: { limit: 2_500_000, width: 1600 },
} satisfies Record<string, PictureRule>;

/** "960 B", "1.5 KB", "2.25 MB" */
export function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 * 1024) return `${(bytes / 1024).toFixed(1)} KB`;
  return `${(bytes / 1024 / 1024).toFixed(2)} MB`;
}
