import { watch } from 'vue';
import { confirm } from '@/core/dialogs';
import { usePage } from '@/core/ownPage';
import { closePage, layOver } from '@/core/pages';

/** Asks whether what is neither saved nor sent may go. */
export const mayGo = () =>
  confirm('填写的内容不会保留，确定离开吗？', { cancelText: '继续编辑', confirmText: '离开' });

/** Whoever leaves with something that is neither saved nor sent is asked first. Answers what the way back of the page does. */
export function askBeforeLeaving(isChanged: () => boolean) {
  const page = usePage();
  async function leave() {
    if (!isChanged() || (await mayGo())) await closePage(page);
  }
  watch(isChanged, (changed, _, onClose) => changed && onClose(layOver(page, leave)), { immediate: true });
  return leave;
}
