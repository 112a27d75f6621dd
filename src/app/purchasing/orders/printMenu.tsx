import { useState } from 'react';
import type { PurchaseOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import { PO_PRINT_FORMATS, type PoPrintFormat, printPurchaseOrder } from '../../print/purchaseOrder.ts';
import { useSettings } from '../../store/api.ts';
import { Button, ErrorLine, Menu, MenuItem } from '../../ui/index.ts';

/** The papers that an order can be printed on. */
export function PoPrintMenu({ order, className }: { order: PurchaseOrder; className?: string }) {
  const { data: settings } = useSettings();
  const [error, setError] = useState<string>();
  const print = async (format: PoPrintFormat) =>
    setError(await printPurchaseOrder(order, settings?.storeName || 'Orvek POS', settings?.storeTin ?? '', format));
  return (
    <>
      <Menu
        trigger={
          <Button size="small" title="Print" aria-label="Print" className={className}>
            🖨
          </Button>
        }
        className="w-44!"
      >
        {(Object.keys(PO_PRINT_FORMATS) as PoPrintFormat[]).map((format) => (
          <MenuItem key={format} onSelect={() => print(format)}>
            {PO_PRINT_FORMATS[format]}
          </MenuItem>
        ))}
      </Menu>
      {error && (
        <div className="order-last w-full basis-full">
          <ErrorLine>{error}</ErrorLine>
        </div>
      )}
    </>
  );
}
