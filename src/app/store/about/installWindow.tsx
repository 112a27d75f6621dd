import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { type AutoUpdateConfig, autoUpdateConfig, hourLabel } from '../../../domain/store/appUpdates.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { Checkbox, Field, InlineForm, NumericInput, Select } from '../../ui/index.ts';

declare global {
  interface OrvekDesktop {
    getConfig?(): Promise<{ autoUpdate?: Partial<AutoUpdateConfig> }>;
    saveConfig?(changes: { autoUpdate: AutoUpdateConfig }): Promise<{ ok?: boolean }>;
  }
}

/** When the desktop program may install updates automatically. Only for admins. */
export function InstallWindow({ desktop }: { desktop: OrvekDesktop }) {
  const { may } = useAuth();
  const { data: config } = useQuery({
    queryKey: ['config:autoUpdate'],
    queryFn: async () => (await desktop.getConfig?.()) ?? {},
    enabled: may('runTheStore'),
  });
  if (!may('runTheStore') || !config) return null;
  return <InstallWindowForm desktop={desktop} stored={autoUpdateConfig(config.autoUpdate)} />;
}

const HOURS = Array.from({ length: 24 }, (_, hour) => ({ value: String(hour), label: hourLabel(hour) }));

function InstallWindowForm({ desktop, stored }: { desktop: OrvekDesktop; stored: AutoUpdateConfig }) {
  const [form, setForm] = useState(stored);
  const set = (change: Partial<AutoUpdateConfig>) => setForm({ ...form, ...change });

  async function save() {
    const answer = await desktop.saveConfig?.({ autoUpdate: form });
    if (answer?.ok !== true) throw new Error('save-config returned not-ok');
    await refresh('config:autoUpdate');
  }

  return (
    <div className="border-t border-line pt-4">
      <h3 className="mb-3 font-semibold">Install window</h3>
      <InlineForm act="Save" kind="soft" done="Saved." save={save}>
        <div>
          <Checkbox checked={form.installOnIdle} onChange={(installOnIdle) => set({ installOnIdle })}>
            Auto-install during window
          </Checkbox>
          <p className="mt-1 text-sm text-ink-3">
            When off, a downloaded update only installs on next app quit. Leave on for 24/7 terminals.
          </p>
        </div>
        <div className="grid grid-cols-2 gap-x-3 gap-y-4 phone:grid-cols-1">
          <Field
            label="Window start (local time)"
            hint="Hour of day when installs are allowed to start. Default 2 (2:00 AM)."
          >
            <Select
              options={HOURS}
              value={String(form.installWindowStartHour)}
              onChange={(hour) => set({ installWindowStartHour: Number(hour) })}
            />
          </Field>
          <Field
            label="Window end (local time)"
            hint="Hour of day when the install window closes. Default 5 (5:00 AM)."
          >
            <Select
              options={HOURS}
              value={String(form.installWindowEndHour)}
              onChange={(hour) => set({ installWindowEndHour: Number(hour) })}
            />
          </Field>
          <Field
            label="Idle guard (seconds)"
            hint="Even inside the window, wait this long with no input before installing. Safety guard for 24/7 stores. Default 60."
          >
            <NumericInput
              allowDecimal={false}
              value={form.windowIdleGuardSec}
              onChange={(windowIdleGuardSec) => set({ windowIdleGuardSec })}
            />
          </Field>
          <Field
            label="Force after (days)"
            hint="Safety floor — install regardless of window after this many days. Catches DST / clock-skew bugs. Default 7."
          >
            <NumericInput
              allowDecimal={false}
              value={form.forceAfterDays}
              onChange={(forceAfterDays) => set({ forceAfterDays })}
            />
          </Field>
        </div>
        <p className="text-sm text-ink-3">
          Update check runs every 30 minutes. Worst case: a release pushed at 5:01 AM lands on the fleet ~21 hours later
          (next 2&nbsp;AM window). For faster manual rollouts use "Check for Updates Now" + "Install Now" above.
        </p>
      </InlineForm>
    </div>
  );
}
