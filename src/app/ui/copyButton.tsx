import { useBriefly } from './briefly.ts';
import { Button } from './button.tsx';

/** Copies a text to the clipboard: `<CopyButton text={code} what="referral code" />` */
export function CopyButton({ text, what }: { text: string; what: string }) {
  const [copied, tellCopied] = useBriefly();

  async function copy() {
    if (await copyText(text)) tellCopied();
  }

  return (
    <Button
      size="small"
      kind={copied ? 'soft' : 'plain'}
      aria-label={`Copy ${what}`}
      title={`Copy ${what}`}
      onClick={copy}
    >
      {copied ? 'Copied' : 'Copy'}
    </Button>
  );
}

/**
 * Copies a text to the clipboard. Browsers offer `navigator.clipboard` only over HTTPS and on localhost. Without it,
 * the text is set in the event of a copy command.
 */
async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    const give = (event: ClipboardEvent) => {
      event.preventDefault();
      event.clipboardData?.setData('text/plain', text);
    };
    document.addEventListener('copy', give, { once: true });
    return document.execCommand('copy');
  }
}
