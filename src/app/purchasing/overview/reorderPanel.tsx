/*
 * Lists products that are running low, grouped by supplier, and turns a group into a prefilled
 * order. The panel groups the suggestions it is given, each group shows its first rows and can
 * open the order dialog, and each row explains one suggested quantity. Opening the panel, tuning
 * and expanding a group are separate local states. Saving the tuning form writes the settings and
 * then refreshes the suggestions, which is how new values reach the list.
 */
import { useState } from 'react';
import type { ReorderSuggestion } from '../../../domain/catalog/productReports.ts';
import { stockText } from '../../../domain/catalog/stockSummary.ts';
import { countOf, readNumber } from '../../../domain/numbers.ts';
import { groupBySupplier, type SupplierGroup, suggestedOrder } from '../../../domain/purchasing/reorder.ts';
import type { PosSettings } from '../../../domain/store/settings.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { saveSettings, useSettings } from '../../store/api.ts';
import {
  Button,
  cx,
  EmojiText,
  ErrorLine,
  Field,
  isPhoneLayout,
  Loaded,
  look,
  NumberField,
  PlainTable,
  Td,
  Th,
  useAct,
  useDraft,
} from '../../ui/index.ts';
import { useOpenDialog } from '../dialogs.ts';
import { OrderDialog } from '../orders/orderDialog.tsx';

/** Whether the suggestions are open at first. On small screens they would push the orders out of sight. */
export const startsOpen = () => !isPhoneLayout() && !matchMedia('(max-height: 600px)').matches;

/** The products that should be ordered again, by supplier. */
export function ReorderSuggestionsPanel({ suggestions }: { suggestions: readonly ReorderSuggestion[] }) {
  // Two permissions matter here: 'runTheStore' shows the tuning button, and 'manageBuying' shows
  // the order button in each group.
  const { may } = useAuth();
  // The function itself is passed, not its result, so React calls it once on mount. Resizing the
  // window later neither opens nor closes the panel. The title and the arrow toggle this same
  // state; the arrow is hidden from assistive technology and the tab order, so that the toggle
  // isn't met twice.
  const [isOpen, setOpen] = useState(startsOpen);
  // Independent of `isOpen`: the form can be open while the list is folded away.
  const [isTuning, setTuning] = useState(false);
  // Fetched here but shown through Loaded, so the form mounts with settings that have arrived and
  // can take its first draft from them.
  const settings = useSettings();
  const groups = groupBySupplier(suggestions);
  return (
    <section className="overflow-hidden rounded-lg border border-amber bg-surface">
      <div className="flex items-center gap-2 bg-amber-soft pr-1 pl-4 phone:pl-3">
        <button
          type="button"
          aria-expanded={isOpen}
          className="flex min-h-11 min-w-0 flex-1 flex-wrap content-center items-baseline gap-x-3 py-2 text-left"
          onClick={() => setOpen(!isOpen)}
        >
          <b className="font-semibold text-amber">
            <EmojiText>⚠ Reorder Suggestions</EmojiText>
          </b>
          <span className="text-sm text-ink-2">
            {countOf(suggestions.length, 'product')} · {countOf(groups.length, 'supplier')}
          </span>
        </button>
        {may('runTheStore') && (
          <Button
            kind="quiet"
            size="icon"
            aria-label="Tuning"
            title="Tuning: default lead time + safety buffer"
            aria-expanded={isTuning}
            onClick={() => setTuning(!isTuning)}
          >
            ⚙
          </Button>
        )}
        <Button kind="quiet" size="icon" aria-hidden="true" tabIndex={-1} onClick={() => setOpen(!isOpen)}>
          {isOpen ? '▲' : '▼'}
        </Button>
      </div>
      {isTuning && (
        <Loaded query={settings} failed="Couldn't load the settings">
          {(settings) => <Tuning settings={settings} onDone={() => setTuning(false)} />}
        </Loaded>
      )}
      {isOpen && (
        <div className="max-h-44 divide-y divide-line finger:max-h-46 phone:max-h-none wide:[@media(height<700px)]:max-h-26 overflow-y-auto">
          {groups.map((group) => (
            <Group key={group.supplierId} group={group} />
          ))}
        </div>
      )}
    </section>
  );
}

/**
 * Products without a supplier form a group whose supplierId is null. It shows a hint in place of
 * the order button, since an order needs a supplier. For the other groups the button appears with
 * 'manageBuying' and opens the dialog with what suggestedOrder makes of the group.
 */
function Group({ group }: { group: SupplierGroup }) {
  const { may } = useAuth();
  const open = useOpenDialog();
  // The order is built from the whole group, so products hidden behind "Show all" are passed along
  // too.
  const { supplierId, supplierName, suggestions } = group;
  // Goes one way: once expanded, a group stays so until it is mounted again, for example after the
  // panel is closed and reopened.
  const [isWhole, setWhole] = useState(false);
  // With 20 suggestions, 8 rows and a "Show all 20" button appear. With 8 or fewer, slice returns
  // them all, the lengths match and the button is left out.
  const shown = isWhole ? suggestions : suggestions.slice(0, FIRST);
  return (
    <div>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1 px-4 py-2 phone:px-3">
        <b className="font-semibold">{supplierName}</b>
        <span className="mr-auto text-sm text-ink-2">{countOf(suggestions.length, 'item')}</span>
        {supplierId === null ? (
          <span className={look.hint}>Assign a supplier to these products to draft a PO</span>
        ) : (
          may('manageBuying') && (
            <Button
              kind="soft"
              size="small"
              onClick={() => open((close) => <OrderDialog prefilled={suggestedOrder(group)} onClose={close} />)}
            >
              Create Draft PO
            </Button>
          )
        )}
      </div>
      <PlainTable className="phone:block">
        <thead className="phone:hidden">
          <tr>
            <Th className="static!">Product</Th>
            {['Stock', 'Days Left', 'Lead Time', 'Suggested Qty'].map((name) => (
              <Th key={name} number className="static!">
                {name}
              </Th>
            ))}
          </tr>
        </thead>
        <tbody className="phone:block">
          {shown.map((suggestion) => (
            <Suggestion key={suggestion.id} suggestion={suggestion} />
          ))}
        </tbody>
      </PlainTable>
      {shown.length < suggestions.length && (
        <Button kind="link" className="mx-4 my-1.5 phone:mx-3" onClick={() => setWhole(true)}>
          Show all {suggestions.length}
        </Button>
      )}
    </div>
  );
}

/** How many products of a supplier are shown at first. In a large shop, hundreds run out at once. */
const FIRST = 8;

/**
 * One product as a table row that turns into a stacked block on phones. Goods already on order are
 * added to the name: 12 pieces in one order read "12 in an open PO", in three orders "12 in 3 open
 * POs".
 */
function Suggestion({ suggestion }: { suggestion: ReorderSuggestion }) {
  // `daysOfStockLeft` can be null, which shows as a dash and not as zero days. `toCome` may be
  // missing, and then no note on open orders appears.
  const { name, stock, daysOfStockLeft, leadTimeDays, suggestedQty, toCome } = suggestion;
  // One override is enough for the "manual" mark, be it the threshold or the quantity.
  const isManual = suggestion.usingManualThreshold || suggestion.usingManualQty;
  // Shared by the stock, days and lead time cells. On phones order-3 moves them behind the
  // suggested quantity, which has order-2 and so stays beside the name. The table head is hidden
  // there, so these cells carry their labels as CSS content.
  const below = 'text-sm phone:text-ink-2 phone:text-left phone:order-3';
  return (
    <tr className={cx(look.tableRow, look.stackRow)}>
      <Td className={cx(look.tableName, look.stackCell, 'phone:basis-3/4')}>
        {name}
        {isManual && (
          <span className="ml-2 text-xs text-ink-3" title="This product has a manual reorder override set">
            ✎ manual
          </span>
        )}
        {toCome && (
          <span className="ml-2 text-xs text-ink-2">
            {` ${toCome.pieces} in ${toCome.orders === 1 ? 'an open PO' : `${toCome.orders} open POs`}`}
          </span>
        )}
      </Td>
      <Td number className={cx(look.stackCell, below, "phone:before:content-['Stock_']")}>
        {stockText(stock)}
      </Td>
      <Td number className={cx(look.stackCell, below, "text-danger phone:before:content-['Left_']")}>
        {daysOfStockLeft === null ? '—' : `${stockText(daysOfStockLeft)}d`}
      </Td>
      <Td number className={cx(look.stackCell, below, "phone:before:content-['Lead_time_']")}>
        {leadTimeDays}d
      </Td>
      <Td number className={cx(look.stackCell, 'font-semibold phone:order-2 phone:ml-auto phone:min-w-1/5')}>
        {suggestedQty}
      </Td>
    </tr>
  );
}

/** Edits the settings behind the suggestions: the default lead time and the safety buffer. */
function Tuning({ settings, onDone }: { settings: PosSettings; onDone: () => void }) {
  // The draft holds text, not numbers, so a field can be empty or half typed while it is edited.
  // The conversion back happens on saving, in tuningSettings.
  const { values, set, changesOf } = useDraft(tuningOf(settings));
  // Runs `save` and supplies the busy state of the button and the error line below the fields.
  const { isBusy, error, act } = useAct();

  // Each step waits for the one before. If one throws, the rest are skipped, so the form stays
  // open with what was typed.
  async function save() {
    // Passes the mapping that turns the two texts back into numeric settings. A text for which
    // readNumber yields no number is sent as 0.
    await saveSettings(changesOf(tuningSettings));
    // Has to follow the save, because the suggestions depend on these settings and would otherwise
    // be fetched with the old ones.
    await refresh('reorderSuggestions');
    // Closes the form, and comes last so that it vanishes only after the new suggestions have been
    // asked for.
    onDone();
  }

  return (
    <div className="flex flex-wrap items-start gap-4 border-b border-line bg-surface-2 px-4 py-3 phone:px-3">
      <Field label="Default lead time (days)" hint="Used when a product's supplier has no lead time set.">
        <NumberField
          allowDecimal={false}
          className="w-28!"
          value={values.leadTime}
          onChange={(leadTime) => set({ leadTime })}
        />
      </Field>
      <Field label="Safety buffer (days)" hint="Extra cushion added on top of lead time.">
        <NumberField
          allowDecimal={false}
          className="w-28!"
          value={values.buffer}
          onChange={(buffer) => set({ buffer })}
        />
      </Field>
      <Button kind="soft" className="mt-6.5" busy={isBusy && 'Saving…'} onClick={() => act(save)}>
        Save
      </Button>
      {error && <ErrorLine className="w-full">{error}</ErrorLine>}
    </div>
  );
}

/**
 * Picks the two settings that the form edits and turns them into text: a lead time of 7 becomes
 * "7". Its result type is also the input of tuningSettings, so a field added here must be mapped
 * back there to be saved.
 */
const tuningOf = ({ reorderDefaultLeadTimeDays, reorderBufferDays }: PosSettings) => ({
  leadTime: String(reorderDefaultLeadTimeDays),
  buffer: String(reorderBufferDays),
});
/** The settings that the form sends. */
const tuningSettings = ({ leadTime, buffer }: ReturnType<typeof tuningOf>) => ({
  reorderDefaultLeadTimeDays: readNumber(leadTime) ?? 0,
  reorderBufferDays: readNumber(buffer) ?? 0,
});
