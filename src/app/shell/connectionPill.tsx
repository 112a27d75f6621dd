import { Wifi, WifiOff } from 'lucide-react';
import { cx, look } from '../ui/index.ts';
import { useConnectionState } from './liveSync.ts';
import { devicePlatform } from './platform.ts';

/** In a browser everything depends on the server; devices with data of their own tell more in pills of their own. */
export function ConnectionPill() {
  const isOnline = useConnectionState() === 'online';
  if (devicePlatform() !== 'web') return null;
  const Icon = isOnline ? Wifi : WifiOff;
  return (
    <span
      role="status"
      title={isOnline ? 'Connected to Orvek' : 'Reconnecting to Orvek…'}
      className={cx(
        'inline-flex h-6 min-w-0 items-center gap-1.5 rounded-full px-2 text-xs font-semibold',
        isOnline ? look.toneGood : look.toneDanger,
      )}
    >
      <Icon className={cx('size-3.5 shrink-0', !isOnline && 'phone:hidden')} aria-hidden="true" />
      <span className="truncate">{isOnline ? 'Online' : 'Reconnecting…'}</span>
    </span>
  );
}
