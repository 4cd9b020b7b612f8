import { expect, test } from '@playwright/test';

test('only who opens the app by themselves does without the header that keeps other sites from leading it', async ({
  request,
}) => {
  const policy = 'same-origin';
  for (const [address, from, told] of [
    ['/', 'none', undefined],
    ['/?scene=1045', 'same-origin', undefined],
    ['/', '', policy],
    ['/', 'cross-site', '/?linked'],
    ['/?scene=1045', 'same-site', '/?linked&scene=1045'],
    // A reload says "same-origin".
    ['/?linked&scene=1045', 'same-origin', policy],
    ['/?linked', 'cross-site', policy],
  ] as const) {
    const headers = from ? { 'Sec-Fetch-Site': from } : undefined;
    const answer = (await request.get(address, { headers, maxRedirects: 0 })).headers();
    expect(answer.location ?? answer['cross-origin-opener-policy'], `${address} ${from}`).toBe(told);
    expect(answer.vary).toContain('Sec-Fetch-Site');
  }
});
