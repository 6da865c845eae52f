const PREFIX = 'development_setting_';

/**
 * Switches for developers, kept in the browser. They count from the next start.
 *
 * In the console: `browser.setDevelopmentSetting('DBLoggingEnabled', '1')`.
 */
export class CoreBrowser {
    static hasDevelopmentSetting(name: string): boolean {
        return CoreBrowser.getDevelopmentSetting(name) !== undefined;
    }

    static getDevelopmentSetting(name: string): string | undefined {
        return localStorage.getItem(PREFIX + name) ?? undefined;
    }

    static setDevelopmentSetting(name: string, value: string): void {
        localStorage.setItem(PREFIX + name, value);
    }

    static clearDevelopmentSetting(name: string): void {
        localStorage.removeItem(PREFIX + name);
    }
}
