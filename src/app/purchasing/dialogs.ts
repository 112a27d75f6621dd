import { createContext, type ReactNode, useContext } from 'react';

/** A dialog of the screen, given what closes it. */
export type OpenedDialog = (close: () => void) => ReactNode;

/**
 * The page holds what is open: a card goes out of sight when its order changes elsewhere, and what is being typed stays.
 *
 *     const open = useOpenDialog();
 *     open((close) => <PayDialog order={order} onClose={close} />);
 */
const DialogContext = createContext<(dialog: OpenedDialog) => void>(() => undefined);
export const DialogOpener = DialogContext.Provider;
export const useOpenDialog = () => useContext(DialogContext);
