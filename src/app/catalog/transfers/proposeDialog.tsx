/*
 * Shows the dialog in which a user proposes to send stock to another branch or to request it from
 * one. All fields live in one flat draft, and the parts of the form read it and hand back partial
 * changes. On a device that is locked to a branch, that branch is laid over the draft on each
 * render. The merged proposal is what the fields show, what is checked for gaps and what is sent.
 * On saving, the strings of the form become ids and piece counts, and the request goes out inside
 * the recorder, which supplies its sync id.
 */
import { useCallback } from 'react';
import { allBarcodes, type ProductRecord } from '../../../domain/catalog/products.ts';
import {
  addProductToTransfer,
  piecesOfDraftItem,
  type StockTransfer,
  type TransferDraftItem,
  type TransferForm,
} from '../../../domain/catalog/stockTransfers.ts';
import { formatMoney } from '../../../domain/money.ts';
import { useDeviceBranchLock } from '../../register/api.ts';
import { useRecording } from '../../shell/recording.ts';
import { useBranches, useUsers } from '../../store/api.ts';
import {
  Badge,
  type Choice,
  Field,
  FormDialog,
  Input,
  MobileDatePicker,
  Picker,
  Select,
  TextArea,
  unfinishedForms,
  useFormDraft,
} from '../../ui/index.ts';
import { proposeTransfer, useBranchStock, useHasStock, useProducts, useSuppliers } from '../api.ts';
import { LOCKED_TO_BRANCH, useStockLabel } from '../stockPlace.ts';
import { DraftItems } from './draftItems.tsx';
import { SuggestInput } from './suggestInput.tsx';
import { branchWithIcon, withProductErrors } from './transferParts.tsx';
import { TransporterFields } from './transporterFields.tsx';

/**
 * Serves both as the starting values of a draft and, through typeof, as the type of the form, so a
 * new field is added here once. The cast on items gives the empty array its element type, which
 * could not be inferred from the value.
 */
const EMPTY = {
  /** Ids are strings here, because `Select` needs strings. */
  fromBranchId: '',
  toBranchId: '',
  assignedDispatcherId: '',
  assignedReceiverId: '',
  assignedDispatcherContact: '',
  assignedReceiverContact: '',
  plannedTransferDate: '',
  plannedReceiveDate: '',
  logisticsName: '',
  logisticsContact: '',
  logisticsIdType: '',
  logisticsIdNumber: '',
  supplier: '',
  note: '',
  items: [] as TransferDraftItem[],
};
type Proposal = typeof EMPTY;

/**
 * Created once for the module rather than inside the component, so it outlives a single opening of
 * the dialog.
 */
const unfinished = unfinishedForms<Proposal>();

/**
 * Proposes a transfer between branches. With "push", this branch sends stock to another one. With "request", it asks
 * another one for stock.
 */
export function ProposeTransferModal({
  direction,
  onClose,
}: {
  direction: StockTransfer['direction'];
  onClose: () => void;
}) {
  const isRequest = direction === 'request';
  // The direction goes in next to the shared store, because the one store serves both kinds of
  // proposal.
  const draft = useFormDraft(unfinished, direction, EMPTY);
  // While mayBeStored is true, the fieldset around all parts of the form is disabled, so the
  // values cannot be edited in that state. The sync id that record passes to the callback travels
  // with the proposal.
  const { record, mayBeStored } = useRecording('stockTransfers');
  // On a device that is locked to a branch, that branch is fixed. The lock may load after the dialog has opened.
  const ownBranch = useDeviceBranchLock().data?.branchId;
  // The own branch is the destination of a request but the source of a push. For branch 3, a
  // request yields toBranchId '3' and a push yields fromBranchId '3'. Without a lock the value is
  // undefined, and spreading that adds nothing.
  const own = ownBranch && { [isRequest ? 'toBranchId' : 'fromBranchId']: String(ownBranch) };
  // The fixed branch is spread last so that it wins over whatever the draft holds, also when the
  // draft was begun before the lock had loaded. Deriving it on each render means that no effect
  // has to copy it into the draft.
  const proposal: Proposal = { ...draft.values, ...own };
  // The parts read the merged proposal but write to the draft underneath. Passing draft.values
  // here instead would show a locked branch as not selected.
  const form = { values: proposal, set: draft.set };

  return (
    <FormDialog
      className="max-w-6xl! phone:max-w-none!"
      title={isRequest ? 'Request Stock' : 'Send Stock'}
      act={isRequest ? 'Send Request' : 'Propose Transfer'}
      doing="Submitting…"
      size="large"
      stays
      draft={draft}
      obstacle={whatIsMissing(proposal)}
      save={() => record((syncId) => withProductErrors(proposeTransfer({ ...formOf(proposal), direction, syncId })))}
      onClose={onClose}
    >
      <fieldset disabled={mayBeStored} className="grid grid-cols-2 gap-x-8 gap-y-3 phone:grid-cols-1">
        <div className="grid grid-cols-2 content-start gap-3 phone:grid-cols-1">
          <Branches {...form} isRequest={isRequest} isFixed={!!ownBranch} />
          <People {...form} />
          <Transporter {...form} />
        </div>
        <div className="flex min-w-0 flex-col gap-3">
          <Products {...form} />
          <Field label="Note (optional)">
            <TextArea
              rows={2}
              placeholder="Reason for this transfer…"
              value={proposal.note}
              onChange={(note) => draft.set({ note })}
            />
          </Field>
        </div>
      </fieldset>
    </FormDialog>
  );
}

/**
 * Returns the first problem found, or undefined when the proposal can be sent. The order matters
 * for the branches: two unselected ones are both empty strings and thus equal, so the check for
 * missing ones has to come before the comparison.
 */
function whatIsMissing({ fromBranchId, toBranchId, logisticsName, items }: Proposal): string | undefined {
  if (!fromBranchId || !toBranchId) return 'Pick both a source and destination branch.';
  if (fromBranchId === toBranchId) return 'Source and destination branch must be different.';
  if (!logisticsName.trim()) return 'Logistics / Transporter is required.';
  if (items.length === 0) return 'Add at least one item.';
  // The negated comparison also refuses NaN. NaN > 0 is false, so the item is reported, whereas a
  // test for qty <= 0 would let NaN through.
  if (items.some(({ qty }) => !(qty > 0))) return 'Every item needs a quantity greater than zero.';
}

/** The proposal as it is sent. Empty texts count as missing. */
function formOf({ items, ...texts }: Proposal): Omit<TransferForm, 'direction'> {
  // Number('') is 0, so an unassigned person becomes 0 and then undefined, while '12' becomes 12.
  // The branch ids have no such fallback, because whatIsMissing refuses a proposal without them.
  // In the items, qty is taken out and comes back as enteredQty, the figure the user typed, beside
  // qtyRequested, the same amount in pieces.
  return {
    ...texts,
    fromBranchId: Number(texts.fromBranchId),
    toBranchId: Number(texts.toBranchId),
    assignedDispatcherId: Number(texts.assignedDispatcherId) || undefined,
    assignedReceiverId: Number(texts.assignedReceiverId) || undefined,
    items: items.map(({ qty, ...item }) => ({
      ...item,
      enteredQty: qty,
      qtyRequested: piecesOfDraftItem({ qty, ...item }),
    })),
  };
}

/**
 * Shared by the four parts of the form. Each gets the whole proposal and a setter that takes just
 * the fields that changed, so a part need not know about the others.
 */
interface PartProps {
  values: Proposal;
  set: (changes: Partial<Proposal>) => void;
}

function Branches({ values, set, isRequest, isFixed }: PartProps & { isRequest: boolean; isFixed: boolean }) {
  const { data: branches = [] } = useBranches();
  const { fromBranchId, toBranchId } = values;
  // The stock answers are looked up by position further down, so they have to stay in the same
  // order as this array of ids.
  const closed = branches.filter(({ active }) => !active).map(({ id }) => id);
  const hasStock = useHasStock(closed);
  // Lists the open branches, the chosen one even if it has closed, and any ids passed in others.
  // Keeping the chosen one lets the select still display its value. With branch 1 open, 2 and 3
  // closed and '2' chosen, the options are the empty one, 1 and 2 marked as closed. For
  // destinations nothing is passed in others, so a closed branch is not offered as a new target.
  const optionsOf = (chosen: string, others: readonly number[] = []) => [
    { value: '', label: '— Select —' },
    ...branches
      .filter(({ id, active }) => active || String(id) === chosen || others.includes(id))
      .map((branch) => ({
        value: String(branch.id),
        label: `${branchWithIcon(branch)}${branch.active ? '' : ' (closed)'}`,
      })),
  ];
  // A closed branch that still has stock can send it to another one.
  const sources = optionsOf(
    fromBranchId,
    closed.filter((_, at) => hasStock[at]),
  );
  const yours = isFixed ? ' (your branch)' : '';
  // False without a lock. The fields below narrow it further to the side that is fixed, which is
  // the source of a push and the destination of a request.
  const hint = isFixed && LOCKED_TO_BRANCH;
  return (
    <>
      <Field required label={`From Branch${isRequest ? " (who you're asking)" : yours}`} hint={!isRequest && hint}>
        <Select
          disabled={isFixed && !isRequest}
          options={sources}
          value={fromBranchId}
          onChange={(fromBranchId) => set({ fromBranchId })}
        />
      </Field>
      <Field required label={`To Branch${isRequest ? yours : " (who's receiving)"}`} hint={isRequest && hint}>
        <Select
          disabled={isFixed && isRequest}
          options={optionsOf(toBranchId)}
          value={toBranchId}
          onChange={(toBranchId) => set({ toBranchId })}
        />
      </Field>
    </>
  );
}

/**
 * Gives an empty list until the users have loaded, so callers can map it straight away. It calls a
 * hook and must therefore run unconditionally on every render, as it does even inside the JSX of
 * Transporter.
 */
const useActiveStaff = () => useUsers().data?.filter(({ active }) => active) ?? [];

/**
 * Everything here is optional, and whatIsMissing does not look at it. The empty value in the staff
 * list stands for nobody and is turned into undefined by formOf.
 */
function People({ values, set }: PartProps) {
  const staff = [
    { value: '', label: '— Not assigned —' },
    ...useActiveStaff().map(({ id, fullName, role }) => ({ value: String(id), label: `${fullName} (${role})` })),
  ];
  return (
    <>
      <Field label="Dispatched by (optional)">
        <Select
          options={staff}
          value={values.assignedDispatcherId}
          onChange={(assignedDispatcherId) => set({ assignedDispatcherId })}
        />
      </Field>
      <Field label="To be received by (optional)">
        <Select
          options={staff}
          value={values.assignedReceiverId}
          onChange={(assignedReceiverId) => set({ assignedReceiverId })}
        />
      </Field>
      <Field label="Dispatcher contact (optional)">
        <Input
          placeholder="e.g. 0917-123-4567"
          value={values.assignedDispatcherContact}
          onChange={(assignedDispatcherContact) => set({ assignedDispatcherContact })}
        />
      </Field>
      <Field label="Receiver contact (optional)">
        <Input
          placeholder="e.g. 0917-123-4567"
          value={values.assignedReceiverContact}
          onChange={(assignedReceiverContact) => set({ assignedReceiverContact })}
        />
      </Field>
      <Field label="Planned transfer date (optional)">
        <MobileDatePicker
          value={values.plannedTransferDate}
          onChange={(plannedTransferDate) => set({ plannedTransferDate })}
        />
      </Field>
      <Field label="Planned receiving date (optional)">
        <MobileDatePicker
          value={values.plannedReceiveDate}
          onChange={(plannedReceiveDate) => set({ plannedReceiveDate })}
        />
      </Field>
    </>
  );
}

/**
 * Both suggestion fields store plain text and no id, so a staff name picked from the list and the
 * same name typed by hand give the same proposal. Of these fields, only the logistics name is
 * required by whatIsMissing.
 */
function Transporter({ values, set }: PartProps) {
  const { data: suppliers = [] } = useSuppliers();
  return (
    <>
      <Field
        required
        label="Logistics / Transporter"
        hint="Pick a staff name from the list, or type any third-party rider/hauler."
      >
        <SuggestInput
          placeholder="Staff name, or a third-party hauler…"
          options={useActiveStaff().map(({ fullName }) => fullName)}
          value={values.logisticsName}
          onChange={(logisticsName) => set({ logisticsName })}
        />
      </Field>
      <Field label="Supplier (optional)">
        <SuggestInput
          placeholder="e.g. Hilltop Farm — or leave blank"
          options={suppliers.map(({ companyName }) => companyName)}
          value={values.supplier}
          onChange={(supplier) => set({ supplier })}
        />
      </Field>
      <TransporterFields
        contactLabel="Logistics contact (optional)"
        idTypeLabel="Logistics ID type (optional)"
        contactClass="wide:col-span-2"
        values={values}
        set={set}
      />
    </>
  );
}

function Products({ values: { items, fromBranchId }, set }: PartProps) {
  const { data: products } = useProducts({ active: true });
  // Number('') would be 0 and look like a branch id, so an unselected source is passed as
  // undefined instead.
  const stockAtSource = useBranchStock(fromBranchId ? Number(fromBranchId) : undefined).data;
  const place = useStockLabel();
  // Once the stock of the source branch is there, it decides the figure, and a product without an
  // entry counts as 0. Until then the product's own stock is shown with the general label. A
  // product with stock 40 that is absent from the source's map therefore changes to "Out of stock"
  // when the map arrives. The callback keeps its identity until the map or the label changes.
  const choice = useCallback(
    (product: ProductRecord) =>
      stockAtSource
        ? productChoice(product, stockAtSource.get(product.id) ?? 0, 'in stock')
        : productChoice(product, product.stock, place),
    [stockAtSource, place],
  );
  // The picker is never given a chosen product, because a pick is an action that adds to the items
  // and not a selection to keep. A product that is already in the items gets a "+1" badge but can
  // still be picked; addProductToTransfer works out the new list. An empty pick is ignored.
  return (
    <>
      <Field label="Add Products">
        <Picker
          label="Add Products"
          placeholder="Search by name or barcode…"
          none="No products found"
          items={products}
          choice={choice}
          chosen={undefined}
          markRow={({ id }) => items.some(({ productId }) => productId === id) && <Badge tone="Accent">+1</Badge>}
          onPick={(product) => product && set({ items: addProductToTransfer(items, product) })}
        />
      </Field>
      {items.length > 0 && (
        <DraftItems items={items} onChange={(items) => set({ items })} stockAtSource={stockAtSource} />
      )}
    </>
  );
}

/**
 * Zero and negative stock both read "Out of stock" in the danger tone, while 5 with the place 'in
 * stock' reads "5 in stock". The note shows the cost price, and all barcodes of the product are
 * passed as codes to search by.
 */
const productChoice = (product: ProductRecord, stock: number, place: string): Choice => ({
  key: product.id,
  name: product.name,
  note: formatMoney(product.costPrice),
  figure: stock > 0 ? `${stock} ${place}` : 'Out of stock',
  figureTone: stock > 0 ? 'text-ink-2' : 'text-danger',
  codes: allBarcodes(product),
  findsPartOfCode: true,
});
