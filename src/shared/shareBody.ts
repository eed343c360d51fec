/** The largest sound that the server takes from the window. */
export const SHARE_BODY_MAX_BYTES = 200 * 2 ** 20
