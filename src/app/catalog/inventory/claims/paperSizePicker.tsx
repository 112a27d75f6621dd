import { badOrderFormGroups, type SupplierReturn } from '../../../../domain/catalog/supplierReturns.ts';
import type { PosSettings } from '../../../../domain/store/settings.ts';
import { type BadOrderPaper, badOrderForm } from '../../../print/badOrderForm.ts';
import { printHtml } from '../../../print/printHtml.ts';
import { useSettings } from '../../../store/api.ts';
import { CloseButton, cx, Dialog, EmojiText, look, toast } from '../../../ui/index.ts';

const papers: { paper: BadOrderPaper; label: string; about: string }[] = [
  { paper: '58mm', label: '58mm Thermal', about: 'Standard small thermal printer' },
  { paper: '80mm', label: '80mm Thermal', about: 'Wide thermal printer — compact table' },
  { paper: 'a4', label: 'A4 Paper', about: 'Full table with signature lines' },
];

/** Asks for the paper size, then prints the Bad Order form for the supplier. */
export function PaperSizePicker({ claims, onClose }: { claims: readonly SupplierReturn[]; onClose: () => void }) {
  const { data: settings } = useSettings();
  return (
    <Dialog title="Select Paper Size" beside={<CloseButton onClick={onClose} />} onClose={onClose}>
      <div className="space-y-2">
        {papers.map(({ paper, label, about }) => (
          <button
            key={paper}
            type="button"
            className={cx(look.button, look.choice, 'h-auto! w-full flex-col gap-0! py-2.5')}
            onClick={() => {
              printClaimForms(claims, settings, paper);
              onClose();
            }}
          >
            <span className="font-semibold">
              <EmojiText>{`🖨 ${label}`}</EmojiText>
            </span>
            <span className="text-sm font-normal text-ink-2">{about}</span>
          </button>
        ))}
      </div>
    </Dialog>
  );
}

function printClaimForms(claims: readonly SupplierReturn[], settings: PosSettings | undefined, paper: BadOrderPaper) {
  const { storeName, storeTin } = settings ?? {};
  const form = badOrderForm(badOrderFormGroups(claims), storeName || undefined, storeTin, paper);
  printHtml(form, () => toast('The form did not print.'));
}
