/** Site path of the list of devices. */
export const DEVICES_PAGE_NAME = 'messageoutput-airnotifier';
