import { formatMinutesHM } from '../../domain/dates.ts';
import type { Role } from '../../domain/people.ts';
import { Badge, type Tone, useNow } from '../ui/index.ts';

// What several parts of the attendance screen show of a person.

const ROLE_TONES: Partial<Record<Role, Tone>> = { admin: 'Violet', manager: 'Amber', cashier: 'Accent' };

export function RoleBadge({ role }: { role?: Role }) {
  return role ? <Badge tone={ROLE_TONES[role]}>{role}</Badge> : '—';
}

/** "8:49" for who has been on duty so long; it goes on by itself. */
export function ElapsedSince({ time }: { time: string }) {
  const minutes = (useNow(30_000).getTime() - Date.parse(time)) / 60_000;
  return formatMinutesHM(Math.max(0, Math.round(minutes)));
}
