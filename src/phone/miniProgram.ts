import { nativePlugin } from './native';
import { confirm } from '@/core/dialogs';

export interface MiniProgram {
  appId: string;
  path?: string;
}

const miniProgram = nativePlugin<{ open(program: MiniProgram): Promise<void> }>('miniProgram');

export async function openMiniProgram(program: MiniProgram) {
  if (miniProgram) return miniProgram.open(program);
  await confirm('小程序只能在手机App中打开', { showCancel: false, confirmText: '知道了' });
}
