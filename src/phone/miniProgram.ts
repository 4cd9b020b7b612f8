import { nativePlugin } from './native';
import { shell } from './system';
import { confirm } from '@/core/dialogs';

/** A mini program (小程序): a small app that runs within another one. Links of the operator open it. */
export interface MiniProgram {
  appId: string;
  /** The page to open in it. */
  path?: string;
}

const miniProgram = nativePlugin<{ open(program: MiniProgram): Promise<void> }>('miniProgram');

export async function openMiniProgram(program: MiniProgram) {
  if (miniProgram) return miniProgram.open(program);
  const reason = shell() === 'web' ? '小程序只能在手机App中打开' : '这里打不开小程序';
  await confirm(reason, { showCancel: false, confirmText: '知道了' });
}
