import { useEffect, useState } from 'react';
import { localStoreGet, localStoreSet } from './localStore.ts';

/** The themes in the order of the menu, which shows their `swatch`. Their colours are in theme.css. */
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

/** The themes of the operator's page. With any other theme, that page uses Moss. */
export const PLATFORM_THEMES: readonly ThemeId[] = ['light', 'dark', 'moss'];

/** The theme of this device. The hook sets the colours of the page and stores a new choice. */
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

/** The theme for the first moment, until the stored preference is read. */
export function readInitialTheme(): ThemeId {
  try {
    const stored = localStorage.getItem('orvek-theme')?.replaceAll('"', '');
    if (isThemeId(stored)) return stored;
    // Old versions stored only whether the theme was dark.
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
