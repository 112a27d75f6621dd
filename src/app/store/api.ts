import { useQuery } from '@tanstack/react-query';
import { setCurrencySymbol } from '../../domain/money.ts';
import type { PosSettings } from '../../domain/settings.ts';
import { get } from '../shell/api.ts';

export const useSettings = () => useQuery({ queryKey: ['settings'], queryFn: getSettings });

async function getSettings(): Promise<PosSettings> {
  const settings = await get<PosSettings>('/api/settings');
  // Before any screen that reads the settings draws its amounts.
  if (settings.currencySymbol) setCurrencySymbol(settings.currencySymbol);
  return settings;
}
