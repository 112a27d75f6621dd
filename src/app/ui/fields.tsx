import { ChevronDown, Eye, EyeOff } from 'lucide-react';
import { type ComponentProps, createContext, type ReactNode, useContext, useId, useState } from 'react';
import { currencySymbol } from '../../domain/money.ts';
import {
  fieldNumber,
  type NumberRules,
  numberFieldText,
  readNumber,
  typedNumber,
  withoutRoundingNoise,
} from '../../domain/numbers.ts';
import { cx, look } from './classes.ts';
import { EmojiText, ErrorLine } from './text.tsx';
import { toast } from './toast.tsx';
import { useTypedChoice } from './typedChoice.ts';
import { useReplaceOnTyping } from './typedOver.ts';

/**
 * A field with its label above, and the hint and the error below. The control inside gets its id and its invalid state
 * from here.
 */
export function Field({
  label,
  beside,
  error,
  hint,
  required,
  className,
  children,
}: {
  label: string;
  /** Help for filling in the field, or a result of its value. The label says whether the field is optional. */
  beside?: ReactNode;
  error?: ReactNode;
  hint?: ReactNode;
  required?: boolean;
  className?: string;
  children: ReactNode;
}) {
  const id = useId();
  const below = error || hint ? `${id}-below` : undefined;
  const labelled = {
    id,
    'aria-invalid': error ? true : undefined,
    'aria-required': required,
    'aria-describedby': below,
  };
  return (
    <div className={className}>
      <div className="mb-1.5 flex flex-wrap items-baseline gap-x-2">
        <label id={labelIdOf(id)} htmlFor={id} className={cx(look.label, 'mb-0!')}>
          <LabelText>{label}</LabelText>
          {required && <span className="text-danger"> *</span>}
        </label>
        {beside && <span className={look.hint}>{beside}</span>}
      </div>
      <Labelled value={labelled}>{children}</Labelled>
      {below && (
        <div id={below} className="mt-1.5">
          {error ? <ErrorLine>{error}</ErrorLine> : <p className={look.hint}>{hint}</p>}
        </div>
      )}
    </div>
  );
}

const labelIdOf = (fieldId: string) => `${fieldId}-label`;

/** A label such as "Note (optional)", with "(optional)" in a lighter style. */
export function LabelText({ children: label }: { children: string }) {
  const [, name = label, optional] = /^(.+) (\(optional.*)$/.exec(label) ?? [];
  return (
    <>
      <EmojiText>{name}</EmojiText>
      {optional && <span className="font-normal text-ink-3"> {optional}</span>}
    </>
  );
}

/** A part of a long form: its name on a line, its fields below in two columns. */
export function FormPart({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <section className="border-t border-line py-4 first:border-0 first:pt-0 last:pb-0">
      {title && <h3 className="mb-3 font-semibold">{title}</h3>}
      <div className="grid grid-cols-2 gap-x-5 gap-y-4 phone:grid-cols-1">{children}</div>
    </section>
  );
}

/** The attributes that connect the control in a `Field` with its label, hint and error. */
export const Labelled = createContext<Pick<ComponentProps<'input'>, 'id' | 'aria-invalid' | 'aria-describedby'>>({});

/**
 * Returns the attributes that connect a button in a `Field` with its label and error. A screen reader reads the label
 * and the chosen value, which is in the element with the id `valueId`. With the label alone, the value would not be
 * read.
 */
export function useLabelledButton(valueId: string): ComponentProps<'button'> {
  const { id, 'aria-invalid': isInvalid, 'aria-describedby': below } = useContext(Labelled);
  if (!id) return {};
  return {
    id,
    'aria-invalid': isInvalid,
    'aria-describedby': below,
    'aria-labelledby': `${labelIdOf(id)} ${valueId}`,
  };
}

/** The properties of a native control, except that `onChange` receives the new value. */
export type Control<Element extends 'input' | 'select' | 'textarea', Value = string> = Omit<
  ComponentProps<Element>,
  'value' | 'onChange'
> & { value: Value; onChange?: (value: Value) => void };

export function Input({ className, onChange, ...rest }: Control<'input'>) {
  return (
    <input
      {...useContext(Labelled)}
      className={cx(look.field, className)}
      onChange={(event) => onChange?.(event.target.value)}
      {...rest}
    />
  );
}

export function TextArea({ className, onChange, ...rest }: Control<'textarea'>) {
  return (
    <textarea
      {...useContext(Labelled)}
      rows={3}
      className={cx(look.field, 'h-auto! py-2', className)}
      onChange={(event) => onChange?.(event.target.value)}
      {...rest}
    />
  );
}

/**
 * A field for a number, aligned right as amounts are. Its value is a text, so that an empty field differs from 0. Only
 * numbers can be typed.
 */
export function NumberField({
  allowDecimal = true,
  allowNegative = false,
  allowSlash = false,
  className,
  onChange,
  ...rest
}: Control<'input'> & NumberRules) {
  const { typed, ...marking } = useReplaceOnTyping(rest.value);
  return (
    <Input
      type="text"
      data-number
      inputMode={allowDecimal ? 'decimal' : 'numeric'}
      autoComplete="off"
      className={cx('money text-right', className)}
      onChange={(text) => {
        const number = typed(typedNumber(text, { allowDecimal, allowNegative, allowSlash }));
        if (number !== undefined) onChange?.(number);
      }}
      {...marking}
      {...rest}
    />
  );
}

/** A field for an amount, with the currency's symbol. Its value is a text. `large` is for a dialog's main amount. */
export function MoneyField({
  large,
  className,
  ...rest
}: Control<'input'> & Pick<NumberRules, 'allowNegative'> & { large?: boolean }) {
  return (
    <div className={cx('relative', className)}>
      <span className={cx(look.fieldSymbol, large && 'left-4 text-xl')}>{currencySymbol()}</span>
      <NumberField placeholder="0.00" className={large ? look.fieldMoneyLarge : look.fieldMoney} {...rest} />
    </div>
  );
}

/**
 * A field whose value is a number. If it is empty, its value is `empty`, by default 0. With `money` it looks like a
 * `MoneyField`.
 */
export function NumericInput({
  value,
  onChange,
  money,
  empty = 0,
  least,
  most = Infinity,
  blank,
  onKeyDown,
  ...rest
}: Control<'input', number> &
  NumberRules & {
    money?: boolean;
    empty?: number;
    /**
     * A smaller number means the same as an empty field. It can still be typed, because the field has a 0 for a moment
     * when somebody turns 10 into 20.
     */
    least?: number;
    /**
     * A larger number means `most`. The field shows it only when somebody leaves the field or presses Enter, because
     * the next digit would otherwise replace the whole number.
     */
    most?: number;
    /** Starts without text if the value is `empty`, so that the placeholder can be read. */
    blank?: boolean;
  }) {
  const shown = String(withoutRoundingNoise(value));
  const [typed, setTyped] = useState(blank && value === empty ? '' : shown);
  const text = numberFieldText(typed, value, { empty, least, most });
  if (text !== typed) setTyped(text);
  const Shape = money ? MoneyField : NumberField;

  function showValue() {
    const number = readNumber(text);
    if (number === undefined || number === value) return;
    if (number > most) toast(`${text} is too high. The highest number here is ${most}.`, { atTop: true });
    setTyped(shown);
  }

  return (
    <Shape
      value={text}
      placeholder={String(empty)}
      onBlur={showValue}
      onKeyDown={(event) => {
        onKeyDown?.(event);
        if (event.key === 'Enter' && event.currentTarget === document.activeElement) showValue();
      }}
      onChange={(next) => {
        setTyped(next);
        onChange?.(fieldNumber(next, { empty, least, most }));
      }}
      {...rest}
    />
  );
}

/**
 * A field for a password, with a button that shows it. Use `hiddenFromBrowser` if somebody else than the signed-in person
 * types here. Otherwise the browser offers to save the password, and later fills it in for whoever is signed in.
 */
export function PasswordInput({
  hiddenFromBrowser = false,
  containerClassName,
  className,
  disabled,
  ...rest
}: PasswordInputProps) {
  const [shown, setShown] = useState(false);
  // In a password field, browsers ignore `autoComplete="off"`. So this is a text field that shows dots, if they can.
  const isText = hiddenFromBrowser && CSS.supports('-webkit-text-security', 'disc');
  const label = shown ? 'Hide password' : 'Show password';
  const Icon = shown ? EyeOff : Eye;
  return (
    <div className={cx('relative', containerClassName)}>
      <Input
        type={shown || isText ? 'text' : 'password'}
        data-masked={(isText && !shown) || undefined}
        disabled={disabled}
        className={cx('pr-12 data-masked:[-webkit-text-security:disc]', className)}
        {...rest}
        {...(hiddenFromBrowser && notSuggested)}
      />
      <button
        type="button"
        tabIndex={-1}
        disabled={disabled}
        title={label}
        aria-label={label}
        // Keeps the cursor in the field, so that people can go on typing.
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => setShown(!shown)}
        className={cx(look.button, look.quiet, 'absolute inset-y-1 right-1 w-10')}
      >
        <Icon className="size-4.5" aria-hidden="true" />
      </button>
    </div>
  );
}
type PasswordInputProps = Omit<Control<'input'>, 'type'> & { hiddenFromBrowser?: boolean; containerClassName?: string };

/** Without these attributes, browsers suggest the typed text later, in plain text, and phone keyboards change it. */
const notSuggested = { autoComplete: 'off', autoCorrect: 'off', autoCapitalize: 'off', spellCheck: false };

/** An option of a list: its text, or a value with its label. Options of the same `group` are listed together. */
export type Option<Value extends string = string> = Value | FullOption<Value>;
interface FullOption<Value extends string> {
  value: Value;
  label: string;
  disabled?: boolean;
  group?: string;
}

/**
 * Options from a label for each value: `choicesOf(FUND_CATEGORIES)`. If the type of the values is given, the compiler
 * reports a missing label: `choicesOf<PaidPart>({ … })`.
 */
export const choicesOf = <Value extends string>(labels: Readonly<Record<Value, string>>) =>
  (Object.keys(labels) as Value[]).map((value) => ({ value, label: labels[value] }));

export function Select<Value extends string>({
  options,
  value,
  className,
  onChange,
  ...rest
}: Omit<Control<'select', Value>, 'children'> & { options: readonly Option<Value>[] }) {
  const choices = options.map(
    (option): FullOption<Value> => (typeof option === 'string' ? { value: option, label: option } : option),
  );
  const groups = [...new Set(choices.map(({ group }) => group))];
  const optionsOf = (group?: string) =>
    choices
      .filter((choice) => choice.group === group)
      .map(({ value, label, disabled }) => (
        <option key={value} value={value} disabled={disabled}>
          {label}
        </option>
      ));
  // The option that was chosen by typing, until `onChange` is called with it.
  const [typed, setTyped] = useState<Value>();
  const { typing, watching } = useTypedChoice(() => {
    setTyped(undefined);
    if (typed !== undefined && typed !== value) onChange?.(typed);
  });
  return (
    <div className={cx('relative', className)}>
      <select
        {...useContext(Labelled)}
        {...watching}
        value={typed ?? value}
        className={cx(look.field, look.select)}
        onChange={(event) => {
          const chosen = choices[event.target.selectedIndex];
          if (!chosen) return;
          if (typing.current) setTyped(chosen.value);
          else onChange?.(chosen.value);
        }}
        {...rest}
      >
        {groups.map((group) =>
          group ? (
            <optgroup key={group} label={group}>
              {optionsOf(group)}
            </optgroup>
          ) : (
            optionsOf()
          ),
        )}
      </select>
      <ChevronDown className={look.selectArrow} aria-hidden="true" />
    </div>
  );
}

/** Turns something on or off at once, without a save button. */
export function Switch({
  checked,
  label,
  onChange,
  ...rest
}: Omit<ComponentProps<'button'>, 'onChange' | 'children'> & {
  checked: boolean;
  label: string;
  onChange?: (checked: boolean) => void;
}) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      aria-label={label}
      className={look.switch}
      onClick={() => onChange?.(!checked)}
      {...rest}
    >
      <span className={look.switchKnob} />
    </button>
  );
}

/**
 * A checkbox with its text beside it, or alone with an `aria-label`. "some" means that a part of a group is checked.
 */
export function Checkbox({
  checked,
  onChange,
  className,
  children,
  ...rest
}: Omit<ComponentProps<'input'>, 'checked' | 'onChange'> & {
  checked: boolean | 'some';
  onChange?: (checked: boolean) => void;
}) {
  const box: ComponentProps<'input'> = {
    type: 'checkbox',
    checked: checked === true,
    ref: (input) => {
      if (input) input.indeterminate = checked === 'some';
    },
    onChange: (event) => onChange?.(event.target.checked),
    ...rest,
  };
  if (!children) {
    return (
      <label className={look.tickAlone}>
        <input {...box} className={cx(look.tick, className)} />
      </label>
    );
  }
  return (
    <label className={cx('flex items-center gap-2', className)}>
      <input {...box} className={look.tick} /> {children}
    </label>
  );
}
