// What Chromium learnt after the oldest version that the manifest admits. The build puts this before every script.
URL.parse ??= (address, base) => {
  try {
    return new URL(address, base);
  } catch {
    return null;
  }
};
