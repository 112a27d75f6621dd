/*
 * Fetches a ZIP of the shop's data from the server, hands it to the user as a file and reports its
 * name and size. `useAct` runs the export and supplies the busy state and the error, while the
 * success text is kept here. In the phone app a notice takes the place of the button.
 */
import { useState } from 'react';
import { todayLocalDate } from '../../../domain/dates.ts';
import { fetchAnswer } from '../../shell/api.ts';
import { Button, ErrorLine, FormCard, look, saveFile, useAct } from '../../ui/index.ts';
import { OnlyInBrowser } from '../onlyInBrowser.tsx';

/** Exports the data of the shop as CSV files in a ZIP. */
export function ExportAllData() {
  const { isBusy, error, act } = useAct();
  const [done, setDone] = useState('');

  async function exportAll() {
    // Removes the success text of an earlier export, so that it can't stand beside the error of a
    // new one.
    setDone('');
    const { name, file } = await fetchExport();
    await saveFile(name, file);
    setDone(`✓ Downloaded ${name} — ${sizeText(file.size)}`);
  }

  return (
    <FormCard
      name="Export All Data"
      title="📦 Export All Data"
      help="Download everything in your account as one ZIP of CSV files — products, customers (incl. utang), every sale, register sessions, closing reports, remittances, purchase orders, attendance, payroll adjustments, and more. Opens in Excel. Works offline — the export comes straight from this terminal's database. Passwords are never included."
    >
      <OnlyInBrowser what="The export">
        <Button busy={isBusy && 'Preparing export…'} onClick={() => act(exportAll)}>
          ⬇ Export Everything (ZIP)
        </Button>
        <div className="mt-3 empty:hidden">
          {done && (
            <p role="status" className={look.confirmed}>
              {done}
            </p>
          )}
          {error && <ErrorLine>{error}</ErrorLine>}
        </div>
      </OnlyInBrowser>
    </FormCard>
  );
}

/** Fetches the export without the usual timeout, because it takes long for a large shop. */
async function fetchExport() {
  const response = await fetchAnswer('/api/export/all');
  if (!response.ok) throw new Error(`Export failed (HTTP ${response.status})`);
  // Takes the name from the header if it is given in quotes, as in filename="shop.zip". Without
  // the header or the quotes, a name with today's local date is used.
  const given = /filename="([^"]+)"/.exec(response.headers.get('content-disposition') ?? '')?.[1];
  return { name: given ?? `orvek-export-${todayLocalDate()}.zip`, file: await response.blob() };
}

function sizeText(bytes: number): string {
  const megabytes = bytes / 1024 ** 2;
  // From 1 MB up, one decimal is shown: 1572864 bytes give "1.5 MB". Smaller sizes are rounded up
  // to whole KB, so 300 bytes give "1 KB" and not 0.
  return megabytes >= 1 ? `${megabytes.toFixed(1)} MB` : `${Math.ceil(bytes / 1024)} KB`;
}
