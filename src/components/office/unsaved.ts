import { watch } from 'vue';
import { confirm } from '@/core/dialogs';
import { usePage } from '@/core/ownPage';
import { closePage, layOver } from '@/core/pages';

/** Whoever leaves with changes that aren't saved is asked first. Answers what the way back of the page does. */
export function askBeforeLeaving(isChanged: () => boolean) {
  const page = usePage();
  async function leave() {
    const isSure =
      !isChanged() ||
      (await confirm('修改还没有保存，确定离开吗？', { cancelText: '继续编辑', confirmText: '离开' }));
    if (isSure) await closePage(page);
  }
  watch(isChanged, (changed, _, onClose) => changed && onClose(layOver(page, leave)), { immediate: true });
  return leave;
}
