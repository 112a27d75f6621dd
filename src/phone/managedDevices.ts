import { requireRight } from '../api/frame/guards.ts';
import { refuse } from '../api/frame/response.ts';
import { Router } from '../api/frame/router.ts';

const ONLY_ON_SERVER = 'Device management is only available from the web app';

/** Refuses the routes that manage devices, because a phone doesn't know the other devices of its account. */
export const managedDevices = Router();

managedDevices.get('/', requireRight('runTheStore'), () =>
  refuse(501, `${ONLY_ON_SERVER} — sign in at the cloud URL to manage paired devices.`),
);
managedDevices.delete('/:id', requireRight('runTheStore'), () => refuse(501, `${ONLY_ON_SERVER}.`));
for (const path of ['/:id/label', '/:id/branch', '/:id/bir']) {
  managedDevices.put(path, requireRight('runTheStore'), () => refuse(501, `${ONLY_ON_SERVER}.`));
}
