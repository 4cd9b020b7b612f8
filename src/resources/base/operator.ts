// Yours to set, if you run an estate: later versions of the app leave these values alone.

/** What the app is called, wherever people read its name. */
export const appName = 'Vorn';

/** The parts of town that cleaners and repairmen choose from: one at least. */
export const partsOfTown = ['滨江街道', '江南街道', '银杏街道', '学府街道', '春晓街道'];
