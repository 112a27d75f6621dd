import type { ComponentProps } from 'react';

declare global {
  interface OrvekDesktop {
    /** Opens an address in the browser of the computer. */
    openExternal?(url: string): Promise<unknown>;
  }
}

/** Opens a page outside of the application, in a new window. */
export async function openExternalUrl(url: string) {
  const shell = globalThis.orvekDesktop;
  if (shell?.openExternal) await shell.openExternal(url);
  else window.open(url, '_blank', 'noopener,noreferrer');
}

export function ExternalLink({ href, ...rest }: ComponentProps<'a'> & { href: string }) {
  return (
    <a
      href={href}
      onClick={(event) => {
        event.preventDefault();
        void openExternalUrl(href);
      }}
      {...rest}
    />
  );
}
