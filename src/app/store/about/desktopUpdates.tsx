import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { longAgo } from '../../../domain/dates.ts';
import { type UpdateCheck, updateCheckLine } from '../../../domain/store/appUpdates.ts';
import { useDesktopSyncStatus } from '../../shell/desktopSync/api.ts';
import { refresh } from '../../shell/queries.ts';
import type { UpdaterStatus } from '../../shell/updater.ts';
import { Button, ConfirmDialog, CopyButton } from '../../ui/index.ts';
import { InstallWindow } from './installWindow.tsx';
import { UpdatePanel, updatePollMs } from './updatePanel.tsx';

/** Non-breaking spaces keep this on one line. */
const NIGHT = '2 AM – 5 AM'.replaceAll(' ', '\u00a0');

type Updater = NonNullable<OrvekDesktop['updater']>;

/** The updates of the desktop program. */
export function DesktopUpdates({ desktop, updater }: { desktop: OrvekDesktop; updater: Updater }) {
  const [checking, setChecking] = useState(false);
  const [result, setResult] = useState<UpdateCheck>();
  const [asking, setAsking] = useState(false);
  const { data: status } = useQuery({
    queryKey: ['updater:status'],
    queryFn: () => updater.status(),
    refetchInterval: updatePollMs(checking),
    refetchOnWindowFocus: true,
  });
  const version = status?.currentVersion || '—';

  async function check() {
    setChecking(true);
    setResult(undefined);
    setResult(await updater.checkNow().catch(({ message }) => ({ available: false, reason: message })));
    await refresh('updater:status');
    setChecking(false);
  }

  return (
    <UpdatePanel
      description={`Orvek POS checks GitHub Releases for new versions every 30 minutes and installs them silently during the nightly window (default ${NIGHT} local time). Updates that arrive during the day sit downloaded and apply on the next overnight window.`}
      facts={[
        ['Version', version],
        ['Channel', status?.enabled ? 'Enabled (GitHub Releases)' : 'Disabled (manual install)'],
        ['Last checked', longAgo(status?.lastCheckAt)],
        ['State', stateOf(status, result)],
      ]}
      deviceNames={desktop.deviceId && <DeviceNames deviceId={desktop.deviceId} />}
      checking={checking}
      checkTitle={status?.enabled ? undefined : 'Auto-update disabled in this build (dev mode or no UPDATE_TOKEN)'}
      onCheck={check}
      install={
        status?.downloaded && (
          <Button kind="main" onClick={() => setAsking(true)}>
            Install Now
          </Button>
        )
      }
      result={result && updateCheckLine(result, { found: 'is available', shownVersion: version })}
    >
      <InstallWindow desktop={desktop} />
      {asking && (
        <ConfirmDialog
          title="Install the downloaded update now?"
          act="Install Now"
          doing="Installing…"
          harmless
          onConfirm={() =>
            updater.installNow().catch(({ message }) => {
              throw new Error(`Install failed: ${message}`);
            })
          }
          onClose={() => setAsking(false)}
        >
          The app will close, install the update, and relaunch. Any unsaved work will be lost — make sure no order is
          mid-checkout.
        </ConfirmDialog>
      )}
    </UpdatePanel>
  );
}

function stateOf(status?: UpdaterStatus, { updateAvailable, latestVersion }: UpdateCheck = {}) {
  if (status?.downloaded) {
    return `Update ${latestVersion ? `v${latestVersion} ` : ''}is downloaded and waiting for install`;
  }
  return updateAvailable && latestVersion ? `Update v${latestVersion} is downloading…` : 'Up to date';
}

/** The names by which an admin finds this device in the settings. */
function DeviceNames({ deviceId }: { deviceId: string }) {
  const name = useDesktopSyncStatus({ refetchMs: updatePollMs(false) })?.pull?.deviceLabel;
  return (
    <dl className="grid grid-cols-[auto_minmax(0,1fr)] items-center gap-x-4 gap-y-2 text-sm">
      <dt className="text-ink-2">Device ID</dt>
      <dd className="flex items-center gap-2">
        <span className="min-w-0 font-mono wrap-anywhere">{deviceId}</span>
        <CopyButton text={deviceId} what="device ID" />
      </dd>
      <dt className="text-ink-2">Device name</dt>
      <dd>{name || 'Not set — an admin can name this PC in Settings → Devices on the web app.'}</dd>
    </dl>
  );
}
