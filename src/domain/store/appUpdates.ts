/** When the desktop program may install a downloaded update automatically. */
export interface AutoUpdateConfig {
  installOnIdle: boolean;
  /** An update may be installed between these hours of the day, 0 to 23. */
  installWindowStartHour: number;
  installWindowEndHour: number;
  windowIdleGuardSec: number;
  forceAfterDays: number;
}

export const AUTO_UPDATE_DEFAULTS: AutoUpdateConfig = {
  installOnIdle: true,
  installWindowStartHour: 2,
  installWindowEndHour: 5,
  windowIdleGuardSec: 60,
  forceAfterDays: 7,
};

/** The stored settings, with defaults for missing fields: another version may have stored them. */
export function autoUpdateConfig(stored: Partial<Record<keyof AutoUpdateConfig, unknown>> = {}): AutoUpdateConfig {
  const number = (key: Exclude<keyof AutoUpdateConfig, 'installOnIdle'>) => {
    const value = stored[key];
    return typeof value === 'number' && Number.isFinite(value) ? value : AUTO_UPDATE_DEFAULTS[key];
  };
  return {
    installOnIdle: stored.installOnIdle !== false,
    installWindowStartHour: number('installWindowStartHour'),
    installWindowEndHour: number('installWindowEndHour'),
    windowIdleGuardSec: number('windowIdleGuardSec'),
    forceAfterDays: number('forceAfterDays'),
  };
}

/** "12:00 AM (midnight)", "2:00 AM", "11:00 PM" */
export function hourLabel(hour: number): string {
  const note = hour === 0 ? ' (midnight)' : hour === 12 ? ' (noon)' : '';
  return `${hour % 12 || 12}:00 ${hour < 12 ? 'AM' : 'PM'}${note}`;
}

/** The result of looking for an update. */
export interface UpdateCheck {
  error?: string;
  /** False if the check was skipped, for this `reason`. */
  available?: boolean;
  reason?: string;
  updateAvailable?: boolean;
  latestVersion?: string;
  currentVersion?: string;
}

export function updateCheckLine(
  check: UpdateCheck | null,
  { found, shownVersion }: { found: string; shownVersion: string },
): string {
  const { available, reason, error, updateAvailable, latestVersion, currentVersion } = check ?? { available: false };
  if (available === false) return `Check skipped — ${reason || 'auto-update disabled'}.`;
  if (error) return `Check failed: ${error}`;
  if (updateAvailable) return `Update v${latestVersion} ${found} — downloading in the background.`;
  return `You're on the latest version (v${currentVersion || shownVersion}).`;
}
