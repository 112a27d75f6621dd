import { Wifi, WifiOff } from 'lucide-react';
import { useConnectionState } from './liveSync.ts';
import { devicePlatform } from './platform.ts';
import { StatusPill } from './statusPill.tsx';

/** Shows in a browser whether the server can be reached. Devices with their own data have other pills for that. */
export function ConnectionPill() {
  const isOnline = useConnectionState() === 'online';
  if (devicePlatform() !== 'web') return null;
  return isOnline ? (
    <StatusPill tone="Good" icon={Wifi} label="Online" title="Connected to Orvek" />
  ) : (
    <StatusPill tone="Danger" icon={WifiOff} iconOnPhone={false} label="Reconnecting…" title="Reconnecting to Orvek…" />
  );
}
