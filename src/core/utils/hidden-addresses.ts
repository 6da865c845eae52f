/**
 * Where links and frames lead whose addresses hold a secret of the user, such as a token or a sign-in key. These addresses aren't
 * written into the page, which others' texts are a part of, too.
 */
export const hiddenAddresses = new WeakMap<Element, string>();
