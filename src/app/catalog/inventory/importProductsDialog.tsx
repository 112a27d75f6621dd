import { type ChangeEvent, useEffect, useMemo, useRef, useState } from 'react';
import { countKnownNames } from '../../../domain/catalog/duplicates.ts';
import type { ProductRecord } from '../../../domain/catalog/products.ts';
import { countOf } from '../../../domain/numbers.ts';
import { refresh } from '../../shell/queries.ts';
import { Bar, Button, cx, Dialog, intoSight, look, Notice, refusalMessage } from '../../ui/index.ts';
import { listCategories, listSuppliers, useCategories, useSuppliers, withProductRefetchPaused } from '../api.ts';
import { useUsualBranch } from '../stockPlace.ts';
import { ImportPreview } from './importPreview.tsx';
import { type ProductFile, readProductFile } from './productFile.ts';
import { type ImportResult, runProductImport } from './productImport.ts';

/** Imports products from a CSV file. It first shows the rows, and saves nothing until somebody confirms them. */
export function ImportProductsDialog({
  products,
  onClose,
}: {
  products: readonly ProductRecord[];
  onClose: () => void;
}) {
  const { data: categories } = useCategories();
  const { data: suppliers } = useSuppliers();
  const branch = useUsualBranch();
  const [file, setFile] = useState<ProductFile>();
  const [knownNames, setKnownNames] = useState(0);
  const [progress, setProgress] = useState<{ text: string; share: number }>();
  const [result, setResult] = useState<ImportResult>();
  const [error, setError] = useState('');
  const running = useRef<AbortController>(undefined);
  // Stops the import when the dialog closes, because nobody would see how it ends.
  useEffect(() => () => running.current?.abort(), []);

  const { rows = [] } = file ?? {};
  const valid = useMemo(() => importable(file), [file]);

  async function choose({ target }: ChangeEvent<HTMLInputElement>) {
    const chosen = target.files?.[0];
    // Without this, a corrected file with the same name couldn't be chosen again.
    target.value = '';
    if (!chosen) return;
    setResult(undefined);
    setError('');
    const read = await readProductFile(chosen);
    setFile(read);
    // Count the known names before the import, because afterwards the imported ones are known, too.
    setKnownNames(countKnownNames(importable(read), products));
  }

  async function run() {
    running.current = new AbortController();
    const { signal: stop } = running.current;
    let shownAt = Number.NEGATIVE_INFINITY;
    const onProgress = (text: string, share: number) => {
      // There may be hundreds of rows a second. Redrawing after each one would slow the import down.
      if (performance.now() - shownAt < 100) return;
      shownAt = performance.now();
      setProgress({ text, share });
    };
    onProgress('Importing…', 0);
    try {
      const [categories, suppliers] = await Promise.all([listCategories(), listSuppliers()]);
      const work = { rows: valid, branchId: branch?.id, categories, suppliers, onProgress, stop };
      const outcome = await withProductRefetchPaused(() => runProductImport(work));
      await refresh('products', 'tillProducts', 'categories', 'suppliers', 'branchStock');
      setResult(outcome);
    } catch (reason) {
      setError(refusalMessage(reason));
    } finally {
      setProgress(undefined);
    }
  }

  return (
    <Dialog
      title="Import Products from CSV"
      note="Upload a CSV file with product data. Save an Excel file as CSV first. Column headers must match exactly. Any new categories or suppliers will be created automatically."
      className={cx(rows.length > 0 ? 'max-w-6xl!' : 'max-w-xl!', 'phone:max-w-none!')}
      error={error || file?.problem}
      onClose={progress ? undefined : onClose}
      foot={
        <>
          {progress ? (
            <Button onClick={() => running.current?.abort()}>Stop</Button>
          ) : (
            <Button onClick={onClose}>{result ? 'Close' : 'Cancel'}</Button>
          )}
          {!result && valid.length > 0 && (
            <Button kind="main" busy={progress && 'Importing…'} onClick={run}>
              {`Import ${countOf(valid.length, 'Product', 'Products')}`}
            </Button>
          )}
        </>
      }
    >
      <div className="space-y-4 text-sm">
        <p className="flex flex-wrap items-baseline justify-between gap-x-4 gap-y-1 text-ink-2">
          <span>
            Required: <b className="font-semibold">name</b>, <b className="font-semibold">pricePiece</b> — everything
            else is optional.
          </span>
          <a href="/sample-products.csv" download="sample-products.csv" className={look.link}>
            ↓ Download Sample CSV
          </a>
        </p>
        <FileBox name={file?.name} disabled={!!progress} onChoose={choose} />
        {rows.length > 0 && (
          <ImportPreview
            rows={rows}
            valid={valid}
            knownNames={knownNames}
            truncatedStocks={file?.truncatedStocks ?? 0}
            missingColumns={file?.missingColumns}
            stockPlace={branch?.name}
            categories={categories}
            suppliers={suppliers}
          />
        )}
        {progress && (
          <div role="status" className="space-y-2">
            <p className="money text-ink-2">{progress.text}</p>
            <Bar share={progress.share} />
          </div>
        )}
        {result && <Outcome result={result} />}
      </div>
    </Dialog>
  );
}

const importable = (file?: ProductFile) => file?.rows.filter(({ errors }) => errors.length === 0) ?? [];

/** The file input fills the whole box, so that people see its focus. */
function FileBox({
  name,
  disabled,
  onChoose,
}: {
  name: string | undefined;
  disabled: boolean;
  onChoose: (event: ChangeEvent<HTMLInputElement>) => void;
}) {
  return (
    <label
      className={cx(
        'relative flex h-14 items-center justify-center rounded-md border border-dashed border-line-strong px-4 font-medium',
        disabled ? 'text-ink-3' : 'hover:bg-surface-2',
      )}
    >
      <span className="truncate">{name ?? 'Click to choose a CSV file'}</span>
      <input
        type="file"
        accept=".csv,text/csv"
        disabled={disabled}
        onChange={onChoose}
        className="absolute inset-0 cursor-pointer rounded-md text-transparent file:hidden"
      />
    </label>
  );
}

function Outcome({ result }: { result: ImportResult }) {
  const { imported, failed, notSent, newCategories, newSuppliers, refusals } = result;
  const created = [
    newCategories > 0 && countOf(newCategories, 'new category', 'new categories'),
    newSuppliers > 0 && countOf(newSuppliers, 'new supplier', 'new suppliers'),
  ].filter((text) => text !== false);
  return (
    <Notice tone={refusals.length + notSent > 0 ? 'Amber' : 'Good'} role="status" className="flex-col">
      <p ref={intoSight}>
        {notSent > 0 ? 'Import stopped — ' : 'Import complete — '}
        <b className="font-semibold">{imported} imported</b>
        {failed > 0 && `, ${failed} failed`}
        {notSent > 0 && `, ${notSent} not sent`}
        {created.length > 0 && ` (${created.join(', ')} created)`}.
      </p>
      {refusals.length > 0 && (
        <ul className="max-h-40 w-full space-y-1 overflow-y-auto">
          {refusals.map(({ what, why }) => (
            <li key={what} className="wrap-anywhere">
              {what}: {why}
            </li>
          ))}
        </ul>
      )}
    </Notice>
  );
}
