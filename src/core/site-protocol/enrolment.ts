/** Ways into a course that the user goes on the site, such as a payment. */
export const ENROL_BROWSER_METHODS = ['fee', 'paypal'];
