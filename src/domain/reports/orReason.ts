/** The data of a report, or a text with the reason why they are missing, such as "not loaded". */
export type DataOrReason<Told extends object> = Told | string;
