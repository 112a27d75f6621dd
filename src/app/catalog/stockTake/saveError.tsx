import { ErrorLine, Notice } from '../../ui/index.ts';
import { type SessionCounts, useCountsVersion } from './sessionCounts.ts';

/** Says why counts couldn't be saved. It stands beside the counts and beside "Commit" until they are saved. */
export function SaveError({ counts }: { counts: SessionCounts }) {
  useCountsVersion(counts);
  if (!counts.error) return null;
  return (
    <Notice tone="Danger">
      <ErrorLine>
        {counts.error} {!counts.isSaved && 'Your count is kept here and will be sent again.'}
      </ErrorLine>
    </Notice>
  );
}
