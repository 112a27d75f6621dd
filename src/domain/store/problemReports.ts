/** The response to a problem report. */
export interface SentReport {
  ok: true;
  id: number;
  /** Whether the report is mailed to somebody outside of the shop. */
  isMailed: boolean;
}
