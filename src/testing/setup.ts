// Services tell their steps at length; a test run needs their warnings and errors only.
// eslint-disable-next-line no-console
console.debug = () => undefined;
