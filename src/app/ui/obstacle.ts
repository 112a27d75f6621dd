import { createContext, useContext, useEffect, useState } from 'react';
import { toast } from './toast.tsx';

/** Why something can't be done now, in words. Whoever tries it is told; until then it stays quiet. */
export type Obstacle = string | false | undefined;

/** Where the reason is told: in the error line of the dialog around the button, else as a toast. */
export interface ReasonLine {
  tell(reason: string): void;
  /** It no longer holds. */
  takeBack(reason: string): void;
}

export const Reasons = createContext<ReasonLine>({ tell: toast, takeBack() {} });

/** Tells the obstacle, if there is one. What it told is gone as soon as it no longer holds. */
export function useObstacle(obstacle: Obstacle, line = useContext(Reasons)): (() => void) | undefined {
  const { tell, takeBack } = line;
  useEffect(() => {
    if (obstacle) return () => takeBack(obstacle);
  }, [obstacle, takeBack]);
  return obstacle ? () => tell(obstacle) : undefined;
}

/** The reason that a dialog shows. `times` tells one press from the next, so that each of them is spoken. */
export function useReasonLine(): [told: { reason: string; times: number }, line: ReasonLine] {
  const [told, setTold] = useState({ reason: '', times: 0 });
  const [line] = useState<ReasonLine>(() => ({
    tell: (reason) => setTold(({ times }) => ({ reason, times: times + 1 })),
    takeBack: (reason) => setTold((told) => (told.reason === reason ? { ...told, reason: '' } : told)),
  }));
  return [told, line];
}
