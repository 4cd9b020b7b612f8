import { onScopeDispose, ref } from 'vue';

/** False while the app is in the background. */
export function useDocumentVisibility() {
  const visible = ref(!document.hidden);
  const update = () => (visible.value = !document.hidden);
  document.addEventListener('visibilitychange', update);
  onScopeDispose(() => document.removeEventListener('visibilitychange', update));
  return visible;
}
