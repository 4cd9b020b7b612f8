/** Names the goods of an order or a selection briefly: "彩虹风筝", or for several lines "彩虹风筝等3件". */
export function goodsInShort(lines: { name: string; num?: number }[]) {
  const [first] = lines;
  const pieces = lines.reduce((sum, { num = 1 }) => sum + num, 0);
  return first ? `${first.name}${lines.length > 1 ? `等${pieces}件` : ''}` : '';
}
