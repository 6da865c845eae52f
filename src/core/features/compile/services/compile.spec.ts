/*
 * Tests CoreCompile's script runner and its template compiler inside the app that useApp sets up.
 * The script test passes one object through all its calls, so later totals build on earlier ones.
 * The template test reads the reported names from a spied console warning.
 */
import { useApp } from '../../../../testing/unit/app';
import { CoreCompile } from './compile';

describe('CoreCompile', () => {
    useApp();

    it('runs scripts with an object as their "this", and answers their last expression', () => {
        const instance = { total: 2 };

        // Without the parentheses, the last braces would be a block with a label, and the answer
        // would be the number 5.
        expect(
            CoreCompile.executeJavascript(instance, 'var step = 3; this.total += step; ({ total: this.total })'),
        ).toEqual({
            total: 5,
        });
        expect(instance.total).toBe(5);
        expect('step' in globalThis).toBe(false);
        // The assignment runs before missing() throws: the answer is undefined, yet the 7 stays.
        expect(CoreCompile.executeJavascript(instance, 'this.total = 7; missing()')).toBeUndefined();
        expect(CoreCompile.executeJavascript(instance, 'if (')).toBeUndefined();
        expect(instance.total).toBe(7);
    });

    it('names the elements and inputs of a template that do not exist', async () => {
        const warn = vi.spyOn(console, 'warn').mockReturnValue();
        const compile = async (template: string): Promise<unknown> => {
            await CoreCompile.createAndCompileComponent(template, class {});

            // The joined names are the warning's last argument. Calls pile up on the spy, so the
            // template without mistakes must come first to give undefined.
            return warn.mock.lastCall?.at(-1);
        };

        const sound = `
            <core-tabs [hideUntil]="isReady"><core-tab title="One" [enabled]="isOpen" /></core-tabs>
            <ion-item *ngFor="let note of notes; index as i; trackBy: byId" [button]="true" [attr.data-x]="i">
                <ion-select label="{{ i }}" [(ngModel)]="note" [ngModelOptions]="{ standalone: true }"></ion-select>
            </ion-item>
            <form [formGroup]="form"><input #field formControlName="a" [class.wide]="x" [readonly]="x" /></form>
            <ng-template #other let-x><label [for]="id" [innerHtml]="x" [core-action]="save"></label></ng-template>
            <p *ngIf="x; else other"><svg viewBox="0 0 1 1"><path [attr.d]="d" /></svg></p>
            <a,b></a,b>
            <ion-toast [isOpen]="x" [message]="text" [duration]="2000"></ion-toast>`;
        expect(await compile(sound)).toBeUndefined();

        const misspelt = `
            <core-tabs [hideUntill]="x"><core-tabb [title]="x" /></core-tabs>
            <p *ngIff="x" [txt]="x"><buton></buton></p>`;
        // The star form expands to an ng-template, so ngIff is reported there and not on the p.
        expect(await compile(misspelt)).toBe(
            '[hideUntill] of <core-tabs>, <core-tabb>, [ngIff] of <ng-template>, [txt] of <p>, <buton>',
        );
        warn.mockRestore();
    });
});
