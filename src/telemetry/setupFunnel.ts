/** Notes on which screen setup was left. No screen is noted yet, so there is none to tell of. */
export async function noteSetupQuit() {}
