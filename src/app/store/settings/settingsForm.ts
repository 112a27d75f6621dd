import type { PosSettings } from '../../../domain/store/settings.ts';
import type { Draft } from '../../ui/index.ts';

/** What the cards show and change until "Save Settings" is pressed. */
export type SettingsForm = Draft<PosSettings>;
