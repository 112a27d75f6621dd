import { type ReactNode, useState } from 'react';
import { printHtml, printWithDialog } from '../print/printHtml.ts';
import { PAPER_SIZE_LABELS, type StaffPaper, type StaffPaperSize } from '../print/staffPaper.ts';
import { Button, choicesOf, cx, Dialog, Select, toast, useIsMobileApp } from '../ui/index.ts';

/** Shows the document as it will be printed: `<PaperDialog title="Monthly Report" document={…} onClose={…} />`. */
export function PaperDialog({
  title,
  document,
  width,
  isWide,
  actions,
  onClose,
  children,
}: {
  title: string;
  document: string;
  /** The width of receipt paper. Absent for A4. */
  width?: string;
  /** Whether the document is too wide for a phone. There it is scaled down to fit. */
  isWide?: boolean;
  /** Buttons before the Print button. */
  actions?: ReactNode;
  onClose: () => void;
  /** Choices above the paper. */
  children?: ReactNode;
}) {
  return (
    <Dialog
      className={width ? 'max-w-[26.25rem]!' : 'max-w-[51.25rem]! phone:max-w-none!'}
      title={title}
      onClose={onClose}
      foot={
        <>
          <Button size="large" onClick={onClose}>
            Close
          </Button>
          {actions}
          <Button
            kind="main"
            size="large"
            title="Opens the system print dialog — pick a printer or 'Save as PDF'"
            onClick={() => printWithDialog(document, tellFailure)}
          >
            Print / PDF
          </Button>
        </>
      }
    >
      {children}
      <Preview key={width} document={document} width={width} isWide={isWide} />
    </Dialog>
  );
}

const tellFailure = () => toast('Nothing was printed.');

/** The preview, as high as its text. */
function Preview({ document, width, isWide }: { document: string; width?: string; isWide?: boolean }) {
  const isMobile = useIsMobileApp();
  const [height, setHeight] = useState(600);
  return (
    <iframe
      title="Preview"
      sandbox="allow-same-origin"
      // Keep the focus out, because Escape would not close the dialog from within the frame.
      tabIndex={-1}
      srcDoc={document}
      style={{ height, width }}
      onLoad={({ currentTarget }) =>
        setHeight(Math.ceil(currentTarget.contentDocument?.body.offsetHeight ?? height) + 4)
      }
      className={cx(
        'rounded-sm border border-line bg-[#fff]',
        width ? 'box-content border-dashed' : isMobile && isWide ? 'w-195 [zoom:0.457]' : 'w-full',
      )}
    />
  );
}

/** A paper dialog with a choice between A4 and receipt paper. */
export function StaffPaperDialog({
  title,
  paper,
  documentOf,
  onClose,
}: {
  title: string;
  paper: StaffPaper;
  documentOf: (paper: StaffPaper, size: StaffPaperSize) => string;
  onClose: () => void;
}) {
  const [size, setSize] = useState<StaffPaperSize>('A4');
  const document = documentOf(paper, size);
  return (
    <PaperDialog
      title={`${title} — ${paper.item.userName}`}
      document={document}
      width={ROLL_WIDTHS[size]}
      onClose={onClose}
      actions={
        <Button
          size="large"
          title="Prints directly on the configured printer; works only in the desktop app"
          onClick={() => printHtml(document, tellFailure)}
        >
          Thermal
        </Button>
      }
    >
      <div className="mb-3 flex items-center gap-3 text-sm font-medium text-ink-2">
        Paper
        <Select
          aria-label="Paper"
          className="w-68 phone:flex-1"
          options={SIZES}
          value={size}
          onChange={(chosen) => setSize(chosen)}
        />
      </div>
    </PaperDialog>
  );
}

const SIZES = choicesOf(PAPER_SIZE_LABELS);

const ROLL_WIDTHS: Partial<Record<StaffPaperSize, string>> = { '58mm': '46mm', '80mm': '72mm' };
