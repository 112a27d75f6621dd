import { ErrorLine, Notice } from '../../ui/index.ts';
import { type SessionCounts, useEveryCount } from './sessionCounts.ts';

/** Stands where the person is counting or about to commit, until the counts have arrived. */
export function SaveError({ counts }: { counts: SessionCounts }) {
  useEveryCount(counts);
  if (!counts.error) return null;
  return (
    <Notice tone="Danger">
      <ErrorLine>
        {counts.error} {!counts.isSaved && 'Your count is kept here and will be sent again.'}
      </ErrorLine>
    </Notice>
  );
}
