/*
 * Binds this device to one of the selling branches and stores the choice as soon as it is picked.
 * The stored id is matched against the current branches, and that match drives both the selected
 * option and the confirmation below it.
 */
import { FormCard, look, Select, useBriefly } from '../ui/index.ts';
import { setDeviceBranchId, useDeviceBranchId } from './deviceBranch.ts';
import { branchLabel, useSellingBranches } from './open/branchToOpen.ts';

/** The card that sets the branch of this device. Hidden if only one branch sells. */
export function DeviceBranchCard() {
  const branches = useSellingBranches();
  const boundId = useDeviceBranchId();
  // A stored id that is not among the selling branches finds nothing. The select then falls back
  // to "Not assigned", though the stored id itself stays as it was.
  const bound = branches.find(({ id }) => id === boundId);
  const [isSaved, tellSaved] = useBriefly();

  if (branches.length <= 1) return null;
  return (
    <FormCard
      name="This Device's Branch"
      help="Set which branch this POS terminal/device serves. The Open Register dialog will pre-select this branch so cashiers don't need to choose every shift."
    >
      <div className="space-y-2">
        <Select
          aria-label="This Device's Branch"
          options={[
            { value: '', label: '— Not assigned (ask every time) —' },
            ...branches.map((branch) => ({ value: String(branch.id), label: `🏪 ${branchLabel(branch)}` })),
          ]}
          value={String(bound?.id ?? '')}
          onChange={(id) => {
            // Option values are strings: "7" is stored as 7. The empty value must become null,
            // because Number('') would give 0.
            setDeviceBranchId(id ? Number(id) : null);
            tellSaved();
          }}
        />
        <p role="status" className={look.confirmed}>
          {bound && <span>✓ This device is bound to {bound.name}</span>}
          {isSaved && <span className="ml-auto">Saved</span>}
        </p>
        <p className={look.hint}>
          Stored on this device only. To change for another device, open Settings on that device.
        </p>
      </div>
    </FormCard>
  );
}
