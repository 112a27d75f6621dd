import { useEffect, useState } from 'react';
import { Card, look, Select } from '../ui/index.ts';
import { branchLabel, useSellingBranches } from './branchToOpen.ts';
import { setDeviceBranchId, useDeviceBranchId } from './deviceBranch.ts';

const SAVED_MS = 2000;

/** Tells the device which branch it stands in. A shop with a single one never sees it. */
export function DeviceBranchCard() {
  const branches = useSellingBranches();
  const boundId = useDeviceBranchId();
  const bound = branches.find(({ id }) => id === boundId);
  const [savedAt, setSavedAt] = useState(0);
  useEffect(() => {
    if (!savedAt) return;
    const timer = setTimeout(() => setSavedAt(0), SAVED_MS);
    return () => clearTimeout(timer);
  }, [savedAt]);

  if (branches.length <= 1) return null;
  return (
    <Card title="This Device's Branch">
      <div className="space-y-3 px-4 pb-4">
        <p className="text-sm text-ink-2">
          Set which branch this POS terminal/device serves. The Open Register dialog will pre-select this branch so
          cashiers don't need to choose every shift.
        </p>
        <Select
          aria-label="This Device's Branch"
          options={[
            { value: '', label: '— Not assigned (ask every time) —' },
            ...branches.map((branch) => ({ value: String(branch.id), label: `🏪 ${branchLabel(branch)}` })),
          ]}
          value={String(bound?.id ?? '')}
          onChange={(id) => {
            setDeviceBranchId(id ? Number(id) : null);
            setSavedAt(Date.now());
          }}
        />
        <p role="status" className={look.confirmed}>
          {bound && <span>✓ This device is bound to {bound.name}</span>}
          {savedAt > 0 && <span className="ml-auto">Saved</span>}
        </p>
        <p className={look.hint}>
          Stored on this device only. To change for another device, open Settings on that device.
        </p>
      </div>
    </Card>
  );
}
