/** The data of a report, or the reason why they are missing: "not loaded". */
export type OrReason<Told extends object> = Told | string;
