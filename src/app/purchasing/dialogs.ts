import { createContext, type ReactNode, useContext } from 'react';

/** Renders a dialog. It calls `close` when it is done. */
export type OpenedDialog = (close: () => void) => ReactNode;

/**
 * The function that opens a dialog. The dialog belongs to the page and not to the card of an order: if somebody changes
 * the order on another device, the card may disappear, but the dialog stays open with everything typed.
 *
 *     const open = useOpenDialog();
 *     open((close) => <PayDialog order={order} onClose={close} />);
 */
const DialogContext = createContext<(dialog: OpenedDialog) => void>(() => undefined);
export const DialogOpener = DialogContext.Provider;
export const useOpenDialog = () => useContext(DialogContext);
