/*
 * Requests the start page with different origins in `Sec-Fetch-Site` and checks whether the answer
 * redirects, isolates the page or does neither.
 */
import { expect, test } from '@playwright/test';

test("the app is served without its isolation header only to users who don't come from another site", async ({
  request,
}) => {
  const policy = 'same-origin';
  for (const [address, from, told] of [
    ['/', 'none', undefined],
    ['/?scene=1045', 'same-origin', undefined],
    ['/', '', policy],
    ['/', 'cross-site', '/?linked'],
    ['/?scene=1045', 'same-site', '/?linked&scene=1045'],
    // The header of a reload is "same-origin".
    ['/?linked&scene=1045', 'same-origin', policy],
    ['/?linked', 'cross-site', policy],
  ] as const) {
    // An empty origin means that the header isn't sent at all.
    const headers = from ? { 'Sec-Fetch-Site': from } : undefined;
    const answer = (await request.get(address, { headers, maxRedirects: 0 })).headers();
    // A redirect takes precedence: "/?scene=1045" from "same-site" must yield
    // "/?linked&scene=1045".
    expect(answer.location ?? answer['cross-origin-opener-policy'], `${address} ${from}`).toBe(told);
    expect(answer.vary).toContain('Sec-Fetch-Site');
  }
});
