import type { PosSettings } from '../../../domain/store/settings.ts';
import type { Draft } from '../../ui/index.ts';

/** The settings as the cards edit them, until "Save Settings" is pressed. */
export type SettingsForm = Draft<PosSettings>;
