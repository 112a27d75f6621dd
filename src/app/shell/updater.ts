import type { UpdateCheck } from '../../domain/store/appUpdates.ts';

declare global {
  interface OrvekDesktop {
    updater?: {
      status(): Promise<UpdaterStatus>;
      checkNow(): Promise<UpdateCheck>;
      installNow(): Promise<unknown>;
    };
  }
  /** The functions that the Android app offers to the page. */
  var orvekAndroid: { Updater?: AndroidUpdater } | undefined;
}

interface AndroidUpdater {
  getStatus(): Promise<UpdaterStatus>;
  checkNow(): Promise<UpdateCheck>;
  installNow(): Promise<{ started?: boolean }>;
}

export interface UpdaterStatus {
  /** Whether this installation can update itself. */
  enabled: boolean;
  currentVersion: string;
  /** Whether a new version is ready to be installed. */
  downloaded?: boolean;
  downloading?: boolean;
  downloadProgressPercent?: number;
  /** The version that is being downloaded, and the one that is ready. */
  latestVersion?: string;
  downloadedVersion?: string;
  lastCheckAt?: number | null;
  lastError?: string;
}

export const isAndroidApp = (): boolean => !!globalThis.orvekAndroid;

export async function androidUpdaterStatus(): Promise<UpdaterStatus | null> {
  return (await globalThis.orvekAndroid?.Updater?.getStatus().catch(() => null)) ?? null;
}

export async function androidUpdaterCheckNow(): Promise<UpdateCheck | null> {
  const check = globalThis.orvekAndroid?.Updater?.checkNow();
  return (await check?.catch((error) => ({ available: false, reason: reasonOf(error) }))) ?? null;
}

/** Opens the installer. Returns whether that worked. */
export async function androidUpdaterInstallNow(): Promise<boolean> {
  const answer = await globalThis.orvekAndroid?.Updater?.installNow().catch(() => undefined);
  return answer?.started === true;
}

export const reasonOf = (error: unknown): string => (error instanceof Error && error.message) || 'unknown error';

/** The result of an update check as text. `notChecked` is used if the check was skipped without a reason. */
export function checkResult(check: UpdateCheck | null, runningVersion: string, notChecked: string): string {
  if (check?.error) return `Check failed: ${check.error}`;
  if (!check || check.available === false) return check?.reason || notChecked;
  if (check.updateAvailable) return `v${check.latestVersion} downloading…`;
  return `Up to date (v${check.currentVersion || runningVersion})`;
}
