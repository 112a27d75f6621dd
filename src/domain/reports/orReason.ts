/** The data of a report, or the reason why they are missing: "not loaded". */
export type DataOrReason<Told extends object> = Told | string;
