// Where operators look up a payment at its provider. The app opens these in the user's own browser, and nothing else there.
export const DASHBOARDS = {
  stripe: 'https://dashboard.stripe.com/payments',
  stripeTest: 'https://dashboard.stripe.com/test/payments',
  paypal: 'https://www.paypal.com/activities/',
} as const;
