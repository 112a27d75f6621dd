/** Pages of whoever runs the service. A link shows once its address was given to the build. */
export const PUBLISHED_PAGES = {
  site: import.meta.env.VITE_SITE_URL,
  terms: import.meta.env.VITE_TERMS_URL,
  privacy: import.meta.env.VITE_PRIVACY_URL,
  refunds: import.meta.env.VITE_REFUND_URL,
};
