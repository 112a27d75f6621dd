/** An ad on the customer display, beside the cart. */
export interface CustomerDisplayAd {
  id: number;
  /** The picture or video as a data URL, or a link to it. Empty for a text ad. */
  imageData: string;
  mediaType: 'image' | 'video' | 'text';
  caption: string | null;
  textEyebrow: string | null;
  textHeadline1: string | null;
  textHeadline2: string | null;
  textSubtext: string | null;
  displayOrder: number;
  active: boolean;
  createdAt: string;
}

export interface CustomerDisplayState {
  storeName: string;
  currencySymbol: string;
  customerDisplayMessage: string;
  ads: CustomerDisplayAd[];
  ewalletAccounts: { id: string; label: string; provider: string; qrCodeBase64: string }[];
  customLogoBase64: string | null;
}

/** The display until the server has answered, and for a shop without stored settings. */
export const DEFAULT_DISPLAY: CustomerDisplayState = {
  storeName: 'Orvek POS',
  currencySymbol: '₱',
  customerDisplayMessage: 'Welcome — Salamat sa pagbili',
  ads: [],
  ewalletAccounts: [],
  customLogoBase64: null,
};

/** The largest picture of an ad, in characters of its data URL. */
export const MAX_IMAGE_BYTES = 1_500_000;
export const MAX_VIDEO_BYTES = 10_000_000;
/** The most text ads that a shop can have, hidden ones included. */
export const MAX_TEXT_ADS = 5;
