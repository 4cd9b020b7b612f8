/** What a status means, whatever it is called: each has its colours. */
export type Tone = 'waiting' | 'moving' | 'done' | 'ended' | 'refused' | 'special';
