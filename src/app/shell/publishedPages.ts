/** Public pages of the people who run the service. A link is shown only if its address was set for the build. */
export const PUBLISHED_PAGES = {
  site: import.meta.env.VITE_SITE_URL,
  terms: import.meta.env.VITE_TERMS_URL,
  privacy: import.meta.env.VITE_PRIVACY_URL,
  refunds: import.meta.env.VITE_REFUND_URL,
};
