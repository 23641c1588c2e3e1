// A timeout for whatever waits for somebody outside.

/** Fails when it takes longer; what then still comes is dropped. */
export async function withTimeout<Result>(work: Promise<Result>, most: number): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, fail) => {
    timer = setTimeout(() => fail(new Error('Too late')), most).unref();
  });
  try {
    return await Promise.race([work, late]);
  } finally {
    clearTimeout(timer);
  }
}
