import { backgroundOf } from '@/components/mall/pages/diyItems/room';
import type { CenterItem } from '@/resources/mall/pages/userCenter';

/** The background that the operator has set for a page with these blocks; if there are several, the last one. */
export function backgroundOfBlocks(blocks: CenterItem[] = []) {
  const ground = blocks.findLast((block) => block.id === 'background')?.data;
  if (!ground) return;
  const { repeatText: backgroundRepeat, positionText: backgroundPosition } = ground;
  return { ...backgroundOf(ground), backgroundRepeat, backgroundPosition };
}
