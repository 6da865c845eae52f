import { defineConfig } from '@playwright/test';

export default defineConfig({
    testDir: 'e2e',
    testMatch: '*.e2e.ts',
    globalSetup: './e2e/kit/sign-in-once.ts',
    outputDir: 'test-results/e2e',
    fullyParallel: true,
    forbidOnly: !!process.env.CI,
    // Tests also wait. With more of them side by side each takes longer, and all together as long.
    workers: '75%',
    // For the trace: a test that fails once has failed.
    retries: 1,
    // Slow machines run several browsers at once.
    timeout: 240_000,
    expect: { timeout: 40_000 },
    reporter: [['list'], ['json', { outputFile: 'test-results/e2e.json' }]],
    use: {
        actionTimeout: 40_000,
        baseURL: 'http://localhost:8100',
        viewport: { width: 390, height: 844 },
        locale: 'en-GB',
        timezoneId: 'Europe/London',
        // No page moves while a test acts. Those of the way back and of reading run with motion, as most people do.
        contextOptions: { reducedMotion: 'reduce' },
        screenshot: 'only-on-failure',
        // A trace makes a test nearly twice as long, so only the second run of one that failed has it.
        trace: 'on-first-retry',
    },
    projects: [
        // The longest tests go first, and a slower browser next, so that no worker is left alone with one at the end.
        { name: 'Long tests', grep: /@long/ },
        {
            // The Firefox that Debian has lacks what Playwright 1.65 and newer ask of it (`setMediaFeaturesOverride`).
            name: 'Firefox',
            grep: /@firefox/,
            use: { browserName: 'firefox', channel: 'moz-firefox' },
        },
        { name: 'Chromium', grepInvert: /@long/ },
    ],
});
