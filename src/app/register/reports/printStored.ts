import { printHtml } from '../../print/printHtml.ts';
import { storedReport } from '../../print/storedReport.ts';
import { useSettings } from '../../store/api.ts';
import { toast } from '../../ui/index.ts';

/**
 * Prints a stored closing report or reading again: `const printStored = usePrintStored();
 * printStored(report.htmlReport)`.
 */
export function usePrintStored(): (htmlReport: string) => void {
  const { data: settings } = useSettings();
  return (htmlReport) => printHtml(storedReport(htmlReport, settings), () => toast('The report did not print.'));
}
