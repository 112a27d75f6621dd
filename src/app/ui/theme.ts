import { useEffect, useState } from 'react';
import { localStoreGet, localStoreSet } from './localStore.ts';

/** In menu order. The swatch is the theme's own accent, so it stands here as a value; the rest is in theme.css. */
export const THEMES = [
  { id: 'light', label: 'Light', swatch: '#2D6A4F', rootClass: '' },
  { id: 'dark', label: 'Dark', swatch: '#52B788', rootClass: 'dark' },
  { id: 'moss', label: 'Moss', swatch: '#6FCF97', rootClass: 'theme-moss' },
  { id: 'velocity', label: 'Velocity', swatch: '#2FB8F0', rootClass: 'theme-velocity' },
  { id: 'coinpay', label: 'Deep Space', swatch: '#4361EE', rootClass: 'theme-coinpay' },
  { id: 'javagem', label: 'Coffee', swatch: '#D2691E', rootClass: 'theme-javagem' },
  { id: 'ewallet', label: 'Ube', swatch: '#7C3AED', rootClass: 'theme-ewallet' },
  { id: 'yumquick', label: 'Amber', swatch: '#E85D2F', rootClass: 'theme-yumquick' },
] as const;

export type ThemeId = (typeof THEMES)[number]['id'];

/** These are offered on the operator's page, where another choice gives way to Moss. */
export const PLATFORM_THEMES: readonly ThemeId[] = ['light', 'dark', 'moss'];

/** The device's theme, applied to the whole page and remembered. */
export function useTheme(path: string): [theme: ThemeId, choose: (theme: ThemeId) => void] {
  const [theme, setTheme] = useState(readInitialTheme);
  const [loaded, setLoaded] = useState(false);

  useEffect(() => {
    let gone = false;
    void localStoreGet('orvek-theme').then((stored) => {
      if (gone) return;
      if (isThemeId(stored)) setTheme(stored);
      setLoaded(true);
    });
    return () => {
      gone = true;
    };
  }, []);

  useEffect(() => applyTheme(path === '/platform' && !PLATFORM_THEMES.includes(theme) ? 'moss' : theme), [path, theme]);
  useEffect(() => {
    if (loaded) localStoreSet('orvek-theme', theme);
  }, [loaded, theme]);

  return [theme, setTheme];
}

/** What to show until the store has answered; also on pages that nobody is signed in to. */
export function readInitialTheme(): ThemeId {
  try {
    const stored = localStorage.getItem('orvek-theme')?.replaceAll('"', '');
    if (isThemeId(stored)) return stored;
    // Devices set up long ago know only light and dark.
    return localStorage.getItem('orvek-dark') === '1' ? 'dark' : 'light';
  } catch {
    return 'light';
  }
}

export function applyTheme(id: ThemeId) {
  for (const { id: each, rootClass } of THEMES) {
    if (rootClass) document.documentElement.classList.toggle(rootClass, each === id);
  }
}

function isThemeId(value: unknown): value is ThemeId {
  return THEMES.some(({ id }) => id === value);
}
