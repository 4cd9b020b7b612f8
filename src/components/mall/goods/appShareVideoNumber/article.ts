import { reactive } from 'vue';
import { confirm, showLoading } from '@/core/dialogs';
import { ask, refusalText, Refused } from '@/core/request';
import { addMaterial, articleUrl } from '@/resources/mall/goods/goods';

const MAX_TRIES = 15;

/**
 * The link to the goods' video. The mall first has to publish it: we ask for the link every second until it is there.
 * If that fails, the user is told why, once, and then `close` runs. After `stop` no messages are shown.
 */
export function useArticle(close: () => void) {
  /** Counts how often the sheet was opened or closed: answers for an earlier opening are ignored. */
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
    const thisOpening = opening;
    const isOpen = () => thisOpening === opening;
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
        // The user has already been told about a failed network.
        if (reason) void fail(reason);
        else if (isOpen()) close();
      })
      .finally(() => isOpen() && uncover());
    if (!material || !isOpen()) return;

    let tries = 0;
    const tryOnce = async () => {
      const { url } = await ask(articleUrl, material, { quiet: true });
      if (!url || !isOpen()) return;
      article.article_url = url;
      end();
    };
    interval = setInterval(() => {
      if (++tries > MAX_TRIES) void fail('获取视频号链接异常,请稍后重试');
      // After a lost answer the next try follows in a second.
      void tryOnce().catch((error: unknown) => void (error instanceof Refused && fail(error.message)));
    }, 1000);
  }

  return article;
}
