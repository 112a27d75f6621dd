import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { attendanceFigures } from './attendance.ts';
import { catalogFigures } from './catalog.ts';
import { closeFigures } from './close.ts';
import { counterFigures } from './counter.ts';
import { customerDisplayFigures } from './customerDisplay.ts';
import { customerFigures } from './customers.ts';
import { dashboardFigures } from './dashboard.ts';
import { print } from './figures.ts';
import { fundFigures } from './fund.ts';
import { inventoryFigures } from './inventory.ts';
import { openLargeShop } from './largeShop.ts';
import { orderFigures } from './orders.ts';
import { payrollFigures } from './payroll.ts';
import { phoneFigures } from './phone.ts';
import { pullFigures } from './pull.ts';
import { purchasingFigures } from './purchasing.ts';
import { saleFigures } from './sale.ts';
import { serverFigures } from './server.ts';
import { openBenchShop } from './shop.ts';
import { stockTakeFigures } from './stockTake.ts';
import { tillFigures } from './till.ts';

const folder = mkdtempSync(join(tmpdir(), 'orvek-bench-'));
try {
  console.log('Making the large shop …');
  await (await openLargeShop(folder)).close();
  print('Counter', await counterFigures(folder));
  const shop = await openBenchShop(folder);
  try {
    print('End of the day', await closeFigures(shop));
    print('Server', await serverFigures(shop));
    print('Catalogue', await catalogFigures(shop));
    print('Stock take', await stockTakeFigures(shop));
    print('Customers', await customerFigures(shop));
    print('Sale', await saleFigures(shop));
    print('Sales history', await orderFigures(shop));
    print('Customer display', await customerDisplayFigures(shop));
    print('Dashboard', await dashboardFigures(shop));
    print('Till', await tillFigures(shop));
    print('Store fund', await fundFigures(shop));
    print('Phone', await phoneFigures(shop));
    print('Pull', await pullFigures(shop));
    print('Purchasing', await purchasingFigures(shop));
    print('Inventory screen', await inventoryFigures(shop));
    print('Attendance', await attendanceFigures(shop));
    print('Payroll', await payrollFigures(shop));
  } finally {
    await shop.close();
  }
} finally {
  rmSync(folder, { recursive: true });
}
