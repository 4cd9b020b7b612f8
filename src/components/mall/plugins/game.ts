import { reactive } from 'vue';
import { refuse, useAction } from '@/core/actions';
import { useData } from '@/core/data';
import { ask, AlreadySubmitted } from '@/core/request';
import { drawPrize, gameIndex, type Draw, type Game, type Prize } from '@/resources/mall/plugins/prizeGames';
import { requireLogin } from '@/session/required';

/** Playing a game: the server draws, the game's page shows that in its own way, and then calls `show`. */
export function useGame(game: Game) {
  const told = useData(() => ask(gameIndex[game]));
  const play = reactive({
    game,
    told,
    /** The server draws just now. */
    drawing: false,
    /** What it has drawn, until the person has done with it. */
    drawn: undefined as (Draw & { prize: Prize }) | undefined,
    /** They have seen it. */
    shown: false,
    draw: useAction(async () => {
      if (play.drawn) return;
      requireLogin();
      // Also without a chance: the answer to the last one may have got lost, and comes now.
      play.drawing = true;
      try {
        const drawn = await ask(drawPrize[game]).catch((error) => {
          // The page has been opened anew since.
          if (error instanceof AlreadySubmitted) refuse('上一次已经抽出结果，中奖的话在“我的奖品”里');
          throw error;
        });
        play.drawn = { ...drawn, prize: told.data!.prizes[drawn.place]! };
      } finally {
        play.drawing = false;
        void told.reload();
      }
    }),
    show: () => void (play.shown = true),
    end: () => void Object.assign(play, { drawn: undefined, shown: false }),
  });
  return play;
}
