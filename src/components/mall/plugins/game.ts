import { reactive } from 'vue';
import { refuse, useAction } from '@/core/actions';
import { useData } from '@/core/data';
import { ask, AlreadySubmitted } from '@/core/request';
import { drawPrize, gameIndex, type Draw, type Game, type Prize } from '@/resources/mall/plugins/prizeGames';
import { requireLogin } from '@/session/required';

/** A prize game. The server draws the prize; then the game's page plays its animation, and calls `show`. */
export function useGame(game: Game) {
  const loadedGame = useData(() => ask(gameIndex[game]));
  const play = reactive({
    game,
    /** The game as the server answers it: prizes, remaining chances, ways to get more. */
    gameData: loadedGame,
    /** The server is drawing a prize. */
    drawing: false,
    /** The result of the draw, until the user closes it. */
    drawn: undefined as (Draw & { prize: Prize }) | undefined,
    /** The animation has ended, and the result is shown. */
    shown: false,
    draw: useAction(async () => {
      if (play.drawn) return;
      requireLogin();
      // Ask the server even if the user has no chance left: the answer to the last draw may have been lost, and comes
      // now.
      play.drawing = true;
      try {
        const drawn = await ask(drawPrize[game]).catch((error) => {
          // The answer to the last draw was lost, and the user has opened the page anew since: a prize from that draw
          // only shows on the page "我的奖品".
          if (error instanceof AlreadySubmitted) refuse('上一次已经抽出结果，中奖的话在“我的奖品”里');
          throw error;
        });
        // `place` is the index of the drawn prize.
        play.drawn = { ...drawn, prize: loadedGame.data!.prizes[drawn.place]! };
      } finally {
        play.drawing = false;
        void loadedGame.reload();
      }
    }),
    show: () => void (play.shown = true),
    /** Closes the result, so that the user can draw again. */
    closeResult: () => void Object.assign(play, { drawn: undefined, shown: false }),
  });
  return play;
}
