import { type DataSource, isPartial } from '../../domain/deviceSync.ts';
import { Badge, EmojiText } from '../ui/index.ts';

/** Says that the figures of a report were read from the store server, or that some may be missing. */
export function DataSourceBadge({ of }: { of?: DataSource }) {
  if (of === 'cloud') {
    return (
      <Badge
        tone="Info"
        title="This range isn't fully synced to this device yet, so these numbers were fetched live from the cloud."
      >
        <EmojiText>☁ From cloud</EmojiText>
      </Badge>
    );
  }
  if (isPartial(of)) {
    return (
      <Badge
        tone="Danger"
        title="This device's local sync doesn't cover the full range, and the cloud couldn't be reached to fetch the rest — this may be incomplete."
      >
        <EmojiText>⚠ Data may be incomplete</EmojiText>
      </Badge>
    );
  }
  return null;
}
