import { reactive } from 'vue';
import { confirm, showLoading } from '@/core/dialogs';
import { ask, refusalText, Refused } from '@/core/request';
import { addMaterial, articleUrl } from '@/resources/mall/goods/goods';

const MOST_TRIES = 15;

/**
 * The link to the video of some goods: it is published first, and every second asked for until it is out. Whatever ends
 * that otherwise is told once, and then `close` runs; after `stop` nothing is told any more.
 */
export function useArticle(close: () => void) {
  let opening = 0;
  let uncover = () => {};
  let interval: ReturnType<typeof setInterval>;
  const article = reactive({ article_url: '', isLoading: false, start, stop });

  function end() {
    clearInterval(interval);
    article.isLoading = false;
  }

  function stop() {
    opening++;
    uncover();
    end();
  }

  async function start(goods_id: number) {
    stop();
    const mine = opening;
    const isOpen = () => mine === opening;
    const fail = async (reason: string) => {
      if (!isOpen() || !article.isLoading) return;
      end();
      await confirm(reason, { showCancel: false });
      if (isOpen()) close();
    };

    Object.assign(article, { article_url: '', isLoading: true });
    uncover = showLoading({ title: '加载中' });
    const material = await ask(addMaterial, { goods_id })
      .catch((error: unknown) => {
        const reason = refusalText(error);
        // A network that is down has been told of.
        if (reason) void fail(reason);
        else if (isOpen()) close();
      })
      .finally(() => isOpen() && uncover());
    if (!material || !isOpen()) return;

    let number = 0;
    const tryOnce = async () => {
      const { url } = await ask(articleUrl, material, { quiet: true });
      if (!url || !isOpen()) return;
      article.article_url = url;
      end();
    };
    interval = setInterval(() => {
      if (++number > MOST_TRIES) void fail('获取视频号链接异常,请稍后重试');
      // An answer that gets lost is made up for by the next.
      void tryOnce().catch((error: unknown) => void (error instanceof Refused && fail(error.message)));
    }, 1000);
  }

  return article;
}
