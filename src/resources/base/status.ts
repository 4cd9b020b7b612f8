/** The meaning of a status, which decides its colours; each record has its own names for its statuses. */
export type Tone = 'waiting' | 'moving' | 'done' | 'ended' | 'refused' | 'special';
