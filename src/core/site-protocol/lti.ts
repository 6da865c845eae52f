/** The page on which the site launches an external tool by itself. */
export const getToolLaunchPath = (cmId: number): string => `/mod/lti/launch.php?id=${cmId}&triggerview=0`;
