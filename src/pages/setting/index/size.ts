const units = ['KB', 'MB', 'GB'];

/** The size of the app's cache as a text: "1023B", "1.50KB", "1.00MB". */
export function sizeText(bytes: number) {
  if (bytes < 1024) return `${bytes}B`;
  /** 1 for KB, 2 for MB, 3 for GB: each is 2 ** 10 times the one before. */
  const unitNumber = Math.min(Math.floor(Math.log2(bytes) / 10), units.length);
  return (bytes / 1024 ** unitNumber).toFixed(2) + units[unitNumber - 1];
}
