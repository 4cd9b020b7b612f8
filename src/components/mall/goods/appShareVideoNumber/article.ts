import { reactive } from 'vue';
import { confirm, showLoading } from '@/core/dialogs';
import { ask, refusalText, Refused } from '@/core/request';
import { addMaterial, articleUrl } from '@/resources/mall/goods/goods';

const MAX_TRIES = 15;

/**
 * Loads the link to the goods' video (`article_url`) for a sheet that shows it. The mall first has to publish the
 * video: `start` requests that, and asks for the link every second until it is there. If that fails, a dialog tells the
 * user why, and then `close` closes the sheet. After `stop` no messages are shown.
 */
export function useArticle(close: () => void) {
  /** Grows each time that the sheet opens or closes: answers for an earlier opening are ignored. */
  let opening = 0;
  let hideLoading = () => {};
  let interval: ReturnType<typeof setInterval>;
  const article = reactive({ article_url: '', isLoading: false, start, stop });

  function end() {
    clearInterval(interval);
    article.isLoading = false;
  }

  function stop() {
    opening++;
    hideLoading();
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
    hideLoading = showLoading({ title: '加载中' });
    // Requests the publication: the answer has the id with which `articleUrl` asks for the link.
    const publication = await ask(addMaterial, { goods_id })
      .catch((error: unknown) => {
        const reason = refusalText(error);
        // Without a reason the network has failed, and the user already knows.
        if (reason) void fail(reason);
        else if (isOpen()) close();
      })
      .finally(() => isOpen() && hideLoading());
    if (!publication || !isOpen()) return;

    let tries = 0;
    const tryOnce = async () => {
      const { url } = await ask(articleUrl, publication, { quiet: true });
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
