import { type ComponentProps, useId } from 'react';

type Key = string | number;

/**
 * Connects a search field with the list below it. The focus stays in the field while the highlight moves, and screen
 * readers read the row that Enter will choose.
 *
 *     const { field, list, option } = useCombobox({ isOpen: found.length > 0, highlighted: found[at]?.id });
 *     <Input {...field} … />
 *     <div {...list} aria-label="Customers found">
 *       {found.map(({ id, name }) => <button key={id} {...option(id)} className={look.pick} …>{name}</button>)}
 */
export function useCombobox({ isOpen, highlighted }: { isOpen: boolean; highlighted?: Key }): Combobox {
  const listId = useId();
  const idOf = (key: Key) => `${listId}-${key}`;
  return {
    field: {
      role: 'combobox',
      autoComplete: 'off',
      'aria-autocomplete': 'list',
      'aria-expanded': isOpen,
      'aria-controls': isOpen ? listId : undefined,
      'aria-activedescendant': isOpen && highlighted !== undefined ? idOf(highlighted) : undefined,
    },
    list: { id: listId, role: 'listbox' },
    option: (key) => ({
      id: idOf(key),
      type: 'button',
      role: 'option',
      tabIndex: -1,
      'aria-selected': key === highlighted,
    }),
  };
}

export interface Combobox {
  field: Pick<
    ComponentProps<'input'>,
    'role' | 'autoComplete' | 'aria-autocomplete' | 'aria-expanded' | 'aria-controls' | 'aria-activedescendant'
  >;
  list: Pick<ComponentProps<'div'>, 'id' | 'role'>;
  option(key: Key): Pick<ComponentProps<'button'>, 'id' | 'type' | 'role' | 'tabIndex' | 'aria-selected'>;
}
