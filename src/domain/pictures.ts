/** How large a picture may be, and how a larger one is made smaller. */
export interface PictureRule {
  /** The longest data URL that the server accepts, in characters. */
  limit: number;
  /** The maximum width in pixels. */
  width: number;
  /** Crops the picture to the largest square in its middle. */
  square?: boolean;
  /** The quality to start with, 0 to 1. It is lowered until the picture fits the limit. */
  quality?: number;
  /**
   * Leaves a picture within the limit unchanged: a logo keeps its transparent background, a QR code its sharp edges.
   */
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
