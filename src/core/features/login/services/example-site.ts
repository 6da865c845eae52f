/** The address that the app shows as an example. There is no such site. */
export const EXAMPLE_HOST = 'campus.example.edu';

/** Whether somebody typed the example instead of an address of their own. */
export function isExampleSite(address: string): boolean {
    return address.replace(/^https?:\/\//, '').startsWith(EXAMPLE_HOST);
}
