import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Button } from '../../ui/index.ts';
import type { Resource } from '../resources.ts';
import {
  androidUpdaterCheckNow,
  androidUpdaterInstallNow,
  androidUpdaterStatus,
  checkResult,
  isAndroidApp,
  reasonOf,
  type UpdaterStatus,
} from '../updater.ts';

/** The version of the desktop program, with a button to update it. */
export function DesktopUpdateBadge() {
  const updater = globalThis.orvekDesktop?.updater;
  return (
    updater && (
      <UpdateBadge
        name="updater:status"
        readStatus={() => updater.status()}
        check={async (version) => checkResult(await updater.checkNow(), version, 'Check skipped')}
        install={async () => {
          await updater.installNow();
          return 'Install request sent. Restart the app to apply.';
        }}
        installing="Installing…"
        installNote="Installing — the app will restart…"
        installHint="An update has been downloaded — click to install it now (app will restart)"
      />
    )
  );
}

/** The version of the Android app, with a button to update it. */
export function AndroidUpdateBadge() {
  return (
    isAndroidApp() && (
      <UpdateBadge
        name="android-updater:status"
        readStatus={androidUpdaterStatus}
        check={async (version) => checkResult(await androidUpdaterCheckNow(), version, 'Check failed')}
        install={async () =>
          (await androidUpdaterInstallNow())
            ? 'Confirm the install on the next screen.'
            : "Couldn't start the installer."
        }
        installing="Opening installer…"
        installNote="Opening installer…"
        installHint="An update has been downloaded — tap to install it now"
      />
    )
  );
}

const READ_AGAIN_MS = 30_000;

function UpdateBadge({
  name,
  readStatus,
  check,
  install,
  installing,
  installNote,
  installHint,
}: {
  name: Resource;
  readStatus: () => Promise<UpdaterStatus | null>;
  /** Both functions return the message to show afterwards. */
  check: (version: string) => Promise<string>;
  install: () => Promise<string>;
  installing: string;
  installNote: string;
  installHint: string;
}) {
  const { data: status, refetch } = useQuery({
    queryKey: [name],
    queryFn: readStatus,
    refetchInterval: READ_AGAIN_MS,
    retry: false,
  });
  const [doing, setDoing] = useState<'checking' | 'installing'>();
  const [message, setMessage] = useState('');
  if (!status?.enabled) return null;
  const { currentVersion, downloaded, downloading, downloadProgressPercent = 0 } = status;

  async function act(what: 'checking' | 'installing', note: string, task: () => Promise<string>) {
    if (doing) return;
    setDoing(what);
    setMessage(note);
    try {
      setMessage(await task());
    } catch (error) {
      setMessage(`${what === 'checking' ? 'Check' : 'Install'} failed: ${reasonOf(error)}`);
    }
    if (what === 'checking') await refetch();
    setDoing(undefined);
  }

  return (
    <div className="fixed right-4 bottom-4 z-20 flex max-w-[calc(100vw-2rem)] flex-col items-end gap-2">
      {message && (
        <p role="status" className="rounded-md bg-ink px-3 py-2 text-sm text-surface shadow-floating wrap-anywhere">
          {message}
        </p>
      )}
      <div className="flex items-center gap-2">
        <span className="money text-xs text-ink-2">v{currentVersion}</span>
        {downloaded ? (
          <Button
            kind="main"
            size="small"
            title={installHint}
            busy={doing === 'installing' && installing}
            onClick={() => act('installing', installNote, install)}
          >
            Install Update
          </Button>
        ) : (
          <Button
            size="small"
            className="border-amber! bg-amber-soft! text-amber!"
            title="Check GitHub Releases for a new version"
            busy={(downloading && `Downloading… ${downloadProgressPercent}%`) || (doing === 'checking' && 'Checking…')}
            onClick={() => act('checking', '', () => check(currentVersion))}
          >
            Check for Updates
          </Button>
        )}
      </div>
    </div>
  );
}
