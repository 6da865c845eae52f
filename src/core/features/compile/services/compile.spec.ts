import { useApp } from '../../../../testing/unit/app';
import { CoreCompile } from './compile';

describe('CoreCompile', () => {
    useApp();

    it('runs scripts with an object as their "this", and answers their last expression', () => {
        const instance = { total: 2 };

        expect(
            CoreCompile.executeJavascript(instance, 'var step = 3; this.total += step; ({ total: this.total })'),
        ).toEqual({
            total: 5,
        });
        expect(instance.total).toBe(5);
        expect('step' in globalThis).toBe(false);
        expect(CoreCompile.executeJavascript(instance, 'this.total = 7; missing()')).toBeUndefined();
        expect(CoreCompile.executeJavascript(instance, 'if (')).toBeUndefined();
        expect(instance.total).toBe(7);
    });
});
