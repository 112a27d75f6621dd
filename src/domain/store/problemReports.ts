/** The answer to who reports a problem. */
export interface SentReport {
  ok: true;
  id: number;
  /** Whether it goes to somebody outside the shop. */
  isMailed: boolean;
}
