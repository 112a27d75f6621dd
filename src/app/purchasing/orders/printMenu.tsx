/*
 * Offers the paper formats in a menu and prints the chosen one, after reading the order again by
 * its id.
 */
import type { ListedOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import { PO_PRINT_FORMATS, type PoPrintFormat, printPurchaseOrder } from '../../print/purchaseOrder.ts';
import { useSettings } from '../../store/api.ts';
import { Button, ErrorLine, Menu, MenuItem, useAct } from '../../ui/index.ts';
import { readPurchaseOrder } from '../api.ts';

/** The button that prints an order. Its menu has the paper formats. */
export function PoPrintMenu({ order, className }: { order: ListedOrder; className?: string }) {
  const { data: settings } = useSettings();
  const { error, act } = useAct();
  async function print(format: PoPrintFormat) {
    // The listed order is not enough for printing, so the whole one is read first. If that fails,
    // nothing is printed and the error appears below the button.
    const whole = await readPurchaseOrder(order.id);
    const { storeName, storeTin } = settings ?? {};
    // An empty store name gets the fallback too, because of `||`. The same goes for settings that
    // are not loaded yet.
    const problem = await printPurchaseOrder(whole, storeName || 'Orvek POS', storeTin ?? '', format);
    // Printing reports a problem as its result. Throwing it lets `act` treat it like any other
    // failure.
    if (problem) throw new Error(problem);
  }
  return (
    <>
      <Menu
        trigger={
          <Button kind="quiet" size="small" title="Print" aria-label="Print" className={className}>
            🖨
          </Button>
        }
        className="w-44!"
      >
        {(Object.keys(PO_PRINT_FORMATS) as PoPrintFormat[]).map((format) => (
          <MenuItem key={format} onSelect={() => act(() => print(format))}>
            {PO_PRINT_FORMATS[format]}
          </MenuItem>
        ))}
      </Menu>
      {error && <ErrorLine className="order-last w-full basis-full">{error}</ErrorLine>}
    </>
  );
}
