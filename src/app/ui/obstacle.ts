import { createContext, useContext, useEffect, useState } from 'react';
import { toast } from './toast.tsx';

/** The reason why something can't be done now. It is shown when somebody tries it. */
export type Obstacle = string | false | undefined;

/** Shows the reason: in the error line of the dialog around the button, or as a toast outside of dialogs. */
export interface ReasonLine {
  tell(reason: string): void;
  /** Removes a reason that no longer applies. */
  takeBack(reason: string): void;
}

export const ReasonLineContext = createContext<ReasonLine>({ tell: toast, takeBack() {} });

/**
 * Returns a function that shows the obstacle; undefined if there is none. In a dialog, the text disappears when the
 * obstacle is gone.
 */
export function useObstacle(obstacle: Obstacle, line = useContext(ReasonLineContext)): (() => void) | undefined {
  const { tell, takeBack } = line;
  useEffect(() => {
    if (obstacle) return () => takeBack(obstacle);
  }, [obstacle, takeBack]);
  return obstacle ? () => tell(obstacle) : undefined;
}

/** The reason shown in a dialog. `times` counts the presses, so that screen readers read the reason each time. */
export function useReasonLine(): [told: { reason: string; times: number }, line: ReasonLine] {
  const [told, setTold] = useState({ reason: '', times: 0 });
  const [line] = useState<ReasonLine>(() => ({
    tell: (reason) => setTold(({ times }) => ({ reason, times: times + 1 })),
    takeBack: (reason) => setTold((told) => (told.reason === reason ? { ...told, reason: '' } : told)),
  }));
  return [told, line];
}
