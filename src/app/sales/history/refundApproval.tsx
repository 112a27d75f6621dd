import { useState } from 'react';
import { registerObstacle, useRegisterGate } from '../../register/gate.ts';
import { useAuth } from '../../shell/auth.ts';
import { SupervisorApprovalModal } from '../../shell/supervisorApproval.tsx';

type SignedBy = { supervisorUsername?: string; supervisorPassword?: string };

/**
 * Checks what a refund or void needs: an open register and, if the shop requires it, a supervisor's approval. `ask`
 * resolves with the approval to send with the request, or with undefined if somebody cancelled.
 */
export function useApprovalBeforeRefund(act: 'refund' | 'void', isWanted: boolean | undefined) {
  const { user } = useAuth();
  const gate = useRegisterGate();
  const [asked, setAsked] = useState<{ answer: (signedBy?: SignedBy) => void }>();

  function answer(signedBy?: SignedBy) {
    asked?.answer(signedBy);
    setAsked(undefined);
  }
  return {
    /** Why there can be no refund or void now. Shown before a supervisor is called. */
    obstacle: registerObstacle(gate),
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
