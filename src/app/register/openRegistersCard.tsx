import { useState } from 'react';
import { openRegisterAge } from '../../domain/register/openRegisters.ts';
import type { OpenRegisterRow } from '../../domain/register/register.ts';
import { useBranches } from '../store/api.ts';
import { Button, cx, FormCard, Loaded } from '../ui/index.ts';
import { useOpenRegisters } from './api.ts';
import TakeoverCloseDialog from './close/takeoverDialog.tsx';

/** The open registers of the shop, with a button to close a forgotten one. */
export function OpenRegistersCard() {
  const registers = useOpenRegisters();
  const { data: branches } = useBranches();
  const [closing, setClosing] = useState<number>();
  const done = () => setClosing(undefined);
  return (
    <FormCard
      name="Open Registers"
      help={
        'Every cash register currently open across all terminals. A register left open indefinitely (cashier forgot to close it, device was reinstalled, etc.) keeps any e-wallet account it opened permanently marked as "held." Close a stale one here without needing the cashier present.'
      }
    >
      <Loaded query={registers} failed="Couldn't load open registers" loading={<p>Loading…</p>}>
        {(open) =>
          open.length === 0 ? (
            <p className="text-sm text-ink-2">No open registers. Everything's closed out.</p>
          ) : (
            <ul className="divide-y divide-line">
              {[...open].sort(byOpenTime).map((register) => (
                <OpenRegister
                  key={register.id}
                  register={register}
                  branch={branches?.find(({ id }) => id === register.branchId)?.name ?? '—'}
                  onClose={() => setClosing(register.id)}
                />
              ))}
            </ul>
          )
        }
      </Loaded>
      {closing !== undefined && (
        <TakeoverCloseDialog fundId={closing} defaultMode="override" onClose={done} onSuccess={done} />
      )}
    </FormCard>
  );
}

const byOpenTime = (one: OpenRegisterRow, other: OpenRegisterRow) =>
  (one.openTime ?? '').localeCompare(other.openTime ?? '');

function OpenRegister({
  register: { userName, openTime },
  branch,
  onClose,
}: {
  register: OpenRegisterRow;
  branch: string;
  onClose: () => void;
}) {
  const { text, stale } = openRegisterAge(openTime);
  return (
    <li className="flex items-center gap-3 py-2.5 first:pt-0 last:pb-0">
      <div className="min-w-0 flex-1">
        <div className="truncate font-medium">
          {userName || 'Unknown cashier'} · {branch}
        </div>
        <div className={cx('text-sm', stale ? 'text-danger' : 'text-ink-2')}>
          Opened {text}
          {stale && ' — likely abandoned'}
        </div>
      </div>
      <Button size="small" aria-label={`Close the register of ${userName || 'Unknown cashier'}`} onClick={onClose}>
        Close…
      </Button>
    </li>
  );
}
