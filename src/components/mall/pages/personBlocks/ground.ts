import { backgroundOf } from '@/components/mall/pages/diyItems/room';
import type { CenterItem } from '@/resources/mall/pages/userCenter';

/**
 * The CSS of the background that the operator has set for a page with these blocks. It is a block of its own, of the
 * kind "background"; if there are several, the last one counts.
 */
export function backgroundOfBlocks(blocks: CenterItem[] = []) {
  const ground = blocks.findLast((block) => block.id === 'background')?.data;
  if (!ground) return;
  // These two settings are CSS values already; on other pages of the mall they are codes, which `backgroundOf` reads.
  const { repeatText: backgroundRepeat, positionText: backgroundPosition } = ground;
  return { ...backgroundOf(ground), backgroundRepeat, backgroundPosition };
}
