import { Palette } from 'lucide-react';
import { Menu, MenuItem, THEMES, type ThemeId } from '../ui/index.ts';
import { TopButton } from './topButton.tsx';

export interface ThemeChoice {
  theme: ThemeId;
  onChange: (theme: ThemeId) => void;
  /** The themes to offer. By default all. */
  themes?: readonly ThemeId[];
}

export function ThemePicker(choice: ThemeChoice) {
  const trigger = (
    <TopButton title="Change theme">
      <Palette className="size-4.5" />
    </TopButton>
  );
  return (
    <Menu trigger={trigger} className="w-48!">
      <ThemeItems {...choice} />
    </Menu>
  );
}

export function ThemeItems({ theme, onChange, themes }: ThemeChoice) {
  return THEMES.filter(({ id }) => themes?.includes(id) ?? true).map(({ id, label, swatch }) => (
    <MenuItem
      key={id}
      checked={id === theme}
      className="whitespace-nowrap phone:gap-2 phone:px-2"
      onSelect={() => onChange(id)}
    >
      <span className="size-4 shrink-0 rounded-full border border-line-strong" style={{ background: swatch }} />
      {label}
    </MenuItem>
  ));
}
