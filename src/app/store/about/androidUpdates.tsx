import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { longAgo } from '../../../domain/dates.ts';
import { updateCheckLine } from '../../../domain/store/appUpdates.ts';
import { refresh } from '../../shell/queries.ts';
import {
  androidUpdaterCheckNow,
  androidUpdaterInstallNow,
  androidUpdaterStatus,
  isAndroidApp,
  type UpdaterStatus,
} from '../../shell/updater.ts';
import { Button, ConfirmDialog } from '../../ui/index.ts';
import { UpdatePanel, updatePollMs } from './updatePanel.tsx';

export const useAndroidUpdater = (checking = false) =>
  useQuery({
    queryKey: ['android-updater:status'],
    queryFn: androidUpdaterStatus,
    enabled: isAndroidApp(),
    refetchInterval: updatePollMs(checking),
    refetchOnWindowFocus: true,
  }).data;

/** The updates of the Android app. The phone installs them after the person agrees. */
export function AndroidUpdates() {
  const [checking, setChecking] = useState(false);
  const [installing, setInstalling] = useState(false);
  const [asking, setAsking] = useState(false);
  const [result, setResult] = useState('');
  const status = useAndroidUpdater(checking);
  if (!status?.enabled) return null;
  const { currentVersion = '?', lastCheckAt, downloaded, lastError } = status;

  async function check() {
    setChecking(true);
    setResult('');
    setResult(updateCheckLine(await androidUpdaterCheckNow(), { found: 'found', shownVersion: currentVersion }));
    await refresh('android-updater:status');
    setChecking(false);
  }

  async function install() {
    setInstalling(true);
    const isStarted = await androidUpdaterInstallNow();
    setResult(isStarted ? 'Confirm the install on the next screen.' : "Couldn't start the installer.");
    setInstalling(false);
  }

  return (
    <UpdatePanel
      description="Orvek POS checks GitHub Releases for new versions every 30 minutes and downloads them automatically. Android requires a tap to confirm the actual install — that's a system security requirement, not something this app can skip."
      facts={[
        ['Version', currentVersion],
        ['Last checked', longAgo(lastCheckAt)],
        ['State', stateOf(status)],
      ]}
      checking={checking}
      onCheck={check}
      install={
        downloaded && (
          <Button kind="main" busy={installing && 'Opening installer…'} onClick={() => setAsking(true)}>
            Install Now
          </Button>
        )
      }
      result={result}
    >
      {lastError && <p className="text-sm text-danger wrap-anywhere">Last error: {lastError}</p>}
      {asking && (
        <ConfirmDialog
          title="Install the downloaded update now?"
          act="Install Now"
          harmless
          onConfirm={() => void install()}
          onClose={() => setAsking(false)}
        >
          Android's own installer will open — confirm there to finish. Make sure no order is mid-checkout.
        </ConfirmDialog>
      )}
    </UpdatePanel>
  );
}

function stateOf(status: UpdaterStatus): string {
  const { downloaded, downloadedVersion, downloading, latestVersion, downloadProgressPercent = 0 } = status;
  if (downloaded) return `Update v${downloadedVersion} is downloaded and waiting for install`;
  return downloading ? `Downloading v${latestVersion}… ${downloadProgressPercent}%` : 'Up to date';
}
