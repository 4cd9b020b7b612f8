/** Calls `question` every second until its answer is truthy, at most `times` times. Returns the last answer. */
export async function poll<T>(question: () => Promise<T>, times: number) {
  for (let calls = 1; ; calls++) {
    const answer = await question();
    if (answer || calls === times) return answer;
    await new Promise((resolve) => setTimeout(resolve, 1000));
  }
}
