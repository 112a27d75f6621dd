import { Check, Pencil, X } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import type { Category } from '../../../domain/catalog/catalog.ts';
import { refresh } from '../../shell/queries.ts';
import {
  CloseButton,
  ConfirmDialog,
  cx,
  Dialog,
  Empty,
  InlineForm,
  Input,
  Loaded,
  look,
  useAct,
  useDraft,
} from '../../ui/index.ts';
import { createCategory, deleteCategory, renameCategory, useCategories } from '../api.ts';

/** Adds, renames and deletes categories of products. */
export function CategoriesDialog({ onClose }: { onClose: () => void }) {
  const categories = useCategories();
  const [name, setName] = useState('');
  const [renamedId, setRenamedId] = useState<number>();
  const [deleting, setDeleting] = useState<Category>();
  return (
    <Dialog
      title={`Categories (${categories.data?.length ?? 0})`}
      beside={<CloseButton onClick={onClose} />}
      onClose={onClose}
      className="max-w-2xl!"
    >
      <InlineForm
        act="+ Add"
        className="flex-wrap gap-2"
        obstacle={!name.trim() && 'Enter the name of the category.'}
        save={async (syncId) => {
          // Include the name in the id: somebody who enters another name after a lost answer wants both categories.
          await createCategory({ name: name.trim(), syncId: `${syncId} ${name.trim()}` });
          await refresh('categories');
          setName('');
        }}
      >
        <Input
          autoFocus
          aria-label="New category name"
          placeholder="New category name"
          className="w-auto! min-w-0 flex-1"
          value={name}
          onChange={setName}
        />
      </InlineForm>
      <Loaded query={categories} failed="Couldn't load the categories">
        {(list) => (
          <ul className="mt-4 flex flex-wrap gap-2">
            {list.length === 0 && <Empty title="No categories yet. Add one above." className="w-full" />}
            {list.map((category) => (
              <li key={category.id} className="max-w-full">
                {category.id === renamedId ? (
                  <Rename category={category} onClose={() => setRenamedId(undefined)} />
                ) : (
                  <CategoryChip
                    {...category}
                    onRename={() => setRenamedId(category.id)}
                    onDelete={() => setDeleting(category)}
                  />
                )}
              </li>
            ))}
          </ul>
        )}
      </Loaded>
      {deleting && (
        <ConfirmDialog
          title={`Delete category "${deleting.name}"?`}
          act="Delete"
          doing="Deleting…"
          over
          onConfirm={async () => {
            await deleteCategory(deleting.id);
            await refresh('categories');
          }}
          onClose={() => setDeleting(undefined)}
        />
      )}
    </Dialog>
  );
}

function CategoryChip({ name, onRename, onDelete }: Category & { onRename: () => void; onDelete: () => void }) {
  return (
    <span className={cx(look.pickedOne, 'bg-surface-2! text-ink!')}>
      <span className="truncate" title={name}>
        {name}
      </span>
      <span className="flex">
        <ChipButton title="Rename" of={name} onClick={onRename}>
          <Pencil className="size-3.5" aria-hidden="true" />
        </ChipButton>
        <ChipButton title="Delete" of={name} onClick={onDelete}>
          <X className="size-4" aria-hidden="true" />
        </ChipButton>
      </span>
    </span>
  );
}

function Rename({ category, onClose }: { category: Category; onClose: () => void }) {
  const { values, set, changes } = useDraft({ name: category.name });
  const name = changes.name?.trim();
  const { isBusy, error, act } = useAct('Rename');

  async function save() {
    if (!values.name.trim()) return;
    await act(async () => {
      if (name) await renameCategory(category.id, name);
      await refresh('categories');
      onClose();
    });
  }

  return (
    <span className={cx(look.pickedOne, 'pl-1!')}>
      <Input
        autoFocus
        data-takes-escape
        aria-label={`New name for ${category.name}`}
        aria-invalid={!!error}
        title={error || undefined}
        className="h-7! w-44! rounded-full phone:h-9!"
        value={values.name}
        onChange={(name) => set({ name })}
        onKeyDown={({ key, nativeEvent }) => {
          if (nativeEvent.isComposing) return;
          if (key === 'Enter') void save();
          if (key === 'Escape') onClose();
        }}
      />
      {error && <span role="alert">{error}</span>}
      <span className="flex">
        <ChipButton title="Save" of={category.name} disabled={isBusy} onClick={save}>
          <Check className="size-4" aria-hidden="true" />
        </ChipButton>
        <ChipButton title="Cancel" of={category.name} onClick={onClose}>
          <X className="size-4" aria-hidden="true" />
        </ChipButton>
      </span>
    </span>
  );
}

function ChipButton({ title, of, ...rest }: ComponentProps<'button'> & { title: string; of: string }) {
  return <button type="button" title={title} aria-label={`${title} ${of}`} className={look.pickedRemove} {...rest} />;
}
