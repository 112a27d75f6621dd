/**
 * The host of a cloud server that is no longer used. A terminal that still sends data there is cut off from all others.
 */
const { VITE_OLD_SERVER } = import.meta.env;

export function isOldServer(url: string | null | undefined): boolean {
  return !!VITE_OLD_SERVER && !!url && URL.canParse(url) && new URL(url).hostname.endsWith(VITE_OLD_SERVER);
}
