import { backgroundOf } from '@/components/mall/pages/diyItems/room';
import type { CenterItem } from '@/resources/mall/pages/userCenter';

/** What the operator has put behind a page with the blocks: the last of its grounds. */
export function groundOf(blocks: CenterItem[] = []) {
  const ground = blocks.findLast((block) => block.id === 'background')?.data;
  if (!ground) return;
  const { repeatText: backgroundRepeat, positionText: backgroundPosition } = ground;
  return { ...backgroundOf(ground), backgroundRepeat, backgroundPosition };
}
