import { memo } from 'react';
import { missingForInvoice } from '../../../domain/sales/invoices.ts';
import { useDeviceTaxRegistration, useSettings } from '../../store/api.ts';
import { cx, Notice } from '../../ui/index.ts';

/** Says what is missing before this till can print invoices. Until then, it prints receipts. */
function InvoiceNote({ className }: { className?: string }) {
  const { data: settings } = useSettings();
  const { data: registration } = useDeviceTaxRegistration(
    settings !== undefined && settings.receiptTemplate !== 'orvek',
  );
  if (!settings || !registration || settings.receiptTemplate === 'orvek') return null;
  const missing = missingForInvoice({ settings, registration });
  if (missing.length === 0) return null;
  return (
    <Notice tone="Amber" className={cx('mx-3 my-2 py-2! text-xs!', className)}>
      {`BIR fields incomplete (${missing.join(', ')}) — printing Orvek Standard receipt instead.`}
    </Notice>
  );
}

/** The note, which a scan doesn't draw again. */
export default memo(InvoiceNote);
