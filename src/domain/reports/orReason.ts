/** The data of a report, or the reason why they are missing: "did not load". */
export type OrReason<Told extends object> = Told | string;
