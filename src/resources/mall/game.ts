import { mall } from '../base/call';

/** The games that one can win things in: the turntable, and the scratch card. */
export const games = ['pond', 'scratch'] as const;
export type Game = (typeof games)[number];

/** A game as its page shows it. */
export interface GameTold {
  title: string;
  /** How often the caller can still play. */
  num: number;
}

export const gameIndex: Record<Game, ReturnType<typeof mall<void, GameTold>>> = {
  pond: mall('pond.index', { method: 'GET' }),
  scratch: mall('scratch.index', { method: 'GET' }),
};
