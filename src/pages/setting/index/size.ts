const units = ['KB', 'MB', 'GB'];

/** "1023B", "1.50KB", "1.00MB" */
export function sizeText(bytes: number) {
  if (bytes < 1024) return `${bytes}B`;
  const unit = Math.min(Math.floor(Math.log2(bytes) / 10), units.length);
  return (bytes / 1024 ** unit).toFixed(2) + units[unit - 1];
}
