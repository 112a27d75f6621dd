import { Wifi, WifiOff } from 'lucide-react';
import { useConnectionState } from './liveSync.ts';
import { devicePlatform } from './platform.ts';
import { StatusPill } from './statusPill.tsx';

/** In a browser everything depends on the server; devices with data of their own tell more in pills of their own. */
export function ConnectionPill() {
  const isOnline = useConnectionState() === 'online';
  if (devicePlatform() !== 'web') return null;
  return isOnline ? (
    <StatusPill tone="Good" icon={Wifi} label="Online" title="Connected to Orvek" />
  ) : (
    <StatusPill tone="Danger" icon={WifiOff} iconOnPhone={false} label="Reconnecting…" title="Reconnecting to Orvek…" />
  );
}
