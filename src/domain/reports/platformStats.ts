/** Statistics of the businesses on this server, for the person who runs it. */
export interface PlatformStats {
  accounts: { id: number; businessName: string; email: string; createdAt: string }[];
  totalStaff: number;
  activeDevices: number;
  orders7d: number;
  orders30d: number;
  pageviews30d: number;
  dailyOrders: { day: string; count: number }[];
  dailyPageviews: { day: string; count: number }[];
  topPaths: { path: string; count: number }[];
  topReferrers: { referrer: string; count: number }[];
  /** `week` is its first day, a Monday. */
  weeklySignups: { week: string; count: number }[];
}
