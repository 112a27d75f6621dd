/** The host of a cloud server that was replaced. Some terminals may still sync with it. */
const { VITE_OLD_SERVER } = import.meta.env;

export function isOldServer(url: string | null | undefined): boolean {
  return !!VITE_OLD_SERVER && !!url && URL.canParse(url) && new URL(url).hostname.endsWith(VITE_OLD_SERVER);
}
