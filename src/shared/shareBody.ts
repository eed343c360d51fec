/** The largest sound that the server takes from the window. */
export const SHARE_BODY_MAX_BYTES = 200 * 2 ** 20

/** Of sound with effects. Not that of the loudspeaker: a headset for calls has a third of it. */
export const SHARE_SAMPLE_RATE = 48_000
