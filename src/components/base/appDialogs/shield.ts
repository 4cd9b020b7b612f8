import { lastTap } from '@/core/stack';

/**
 * Many tap twice, and a sheet brings a button of its own up under their finger: keeps taps from that place until the answer
 * is called, as it stands, and 0.3 s longer.
 */
export function shieldLastTap() {
  const shield = document.createElement('i');
  if (lastTap) {
    shield.className = 'shield';
    shield.style.translate = `${lastTap.clientX}px ${lastTap.clientY}px`;
    document.body.append(shield);
  }
  return () => void setTimeout(() => shield.remove(), 300);
}
