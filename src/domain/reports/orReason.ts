/** What a report tells, or in its place why it can't: "did not load". */
export type OrReason<Told extends object> = Told | string;
