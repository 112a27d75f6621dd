/*
 * The texts of the guided tour through the settings page, which hands them to `SectionTour`.
 */
import type { TourStep } from '../../shell/tours/tour.tsx';

/**
 * Each `target` is a CSS selector, so the class must be present on the element it describes;
 * `settings-vat-card`, for example, is set by `VatAndReceipt`. The save step stands after the
 * store settings and before branches and devices, because the cards of that second group don't
 * wait for the save button.
 */
export const SETTINGS_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.settings-account-card',
    title: 'Your Orvek account',
    body: 'Change the email and the password that you sign in to your business account with.',
  },
  {
    target: '.settings-storeinfo-card',
    title: 'Store information',
    body: 'Your store name, address, contact, and TIN — this prints on receipts and shows on the customer display.',
  },
  {
    target: '.settings-vat-card',
    title: 'VAT & receipt',
    body: 'Set your VAT type/rate and receipt paper width — this controls how tax is calculated and how every receipt prints.',
  },
  {
    target: '.settings-save-btn',
    title: "Don't forget to save",
    body: 'Nothing you change above takes effect until you click this.',
  },
  {
    target: '.settings-branches-card',
    title: 'Branches',
    body: 'Manage your store locations — every sale is tagged with a branch, so this matters if you operate more than one site.',
  },
  {
    target: '.settings-devices-card',
    title: 'Devices',
    body: 'All tills, phones and browsers that are signed in to your account: name them, or remove one that you no longer use.',
  },
];
