import { useState } from 'react';
import { missingRegister, useRegisterGate } from '../../register/gate.ts';
import { useAuth } from '../../shell/auth.ts';
import { SupervisorApprovalModal } from '../../shell/supervisorApproval.tsx';

type SignedBy = { supervisorUsername?: string; supervisorPassword?: string };

/**
 * What a refund or void takes besides its dialog: an open register, and a supervisor where the shop wants one.
 * `const signedBy = await ask()` gives what goes with the request, or nothing when it was called off.
 */
export function useSignOff(act: 'refund' | 'void', isWanted: boolean | undefined) {
  const { user } = useAuth();
  const gate = useRegisterGate();
  const [asked, setAsked] = useState<{ answer: (signedBy?: SignedBy) => void }>();

  function answer(signedBy?: SignedBy) {
    asked?.answer(signedBy);
    setAsked(undefined);
  }
  return {
    /** Told before a supervisor has come. */
    obstacle: missingRegister(gate),
    ask: async () => (isWanted ? new Promise<SignedBy | undefined>((answer) => setAsked({ answer })) : {}),
    dialog: asked && (
      <SupervisorApprovalModal
        title={`Approval required to ${act}`}
        description={`${act === 'void' ? 'Voiding' : 'Refunding'} this order requires sign-off from a manager or admin.`}
        currentUserRole={user?.role}
        currentUsername={user?.username}
        onCancel={() => answer()}
        onApproved={({ username, password }) => answer({ supervisorUsername: username, supervisorPassword: password })}
      />
    ),
  };
}
