import { useEffect, useState } from 'react';
import { localStoreGet, localStoreSet } from '../../ui/index.ts';
import { useAccount } from '../account.ts';
import { useAuth } from '../auth.ts';
import { Tour, type TourStep } from './tour.tsx';

/**
 * A short guide to a screen. The device remembers who has seen it. The steps are a constant beside the screen.
 *
 *     <SectionTour sectionKey="inventory" title="Inventory" intro="Manage your …" steps={INVENTORY_TOUR_STEPS} />
 */
export function SectionTour({
  sectionKey,
  title,
  intro,
  steps,
}: {
  sectionKey: string;
  title: string;
  intro: string;
  steps: readonly TourStep[];
}) {
  const { user } = useAuth();
  const account = useAccount();
  const [isSeen, finish] = useSeenFlag(`section-tour-seen:${sectionKey}:${user?.id ?? 'anon'}`);
  // The welcome tour of a new business comes first.
  if (isSeen !== false || steps.length === 0 || account?.hasSeenWelcome === false) return null;
  return <Tour title={title} intro={<p className="text-sm text-ink-2">{intro}</p>} steps={steps} onFinish={finish} />;
}

/** Whether this person has seen the guide. Undefined until that was read. */
function useSeenFlag(key: string) {
  const [seen, setSeen] = useState<{ key: string; value: boolean }>();
  useEffect(() => {
    let isWanted = true;
    void localStoreGet(key, false).then((value) => isWanted && setSeen({ key, value: value === true }));
    return () => {
      isWanted = false;
    };
  }, [key]);
  const finish = () => {
    setSeen({ key, value: true });
    localStoreSet(key, true);
  };
  return [seen?.key === key ? seen.value : undefined, finish] as const;
}
