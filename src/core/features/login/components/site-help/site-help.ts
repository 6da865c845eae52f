/*
 * Lists questions with their answers in a modal. The list is put together once, when the component
 * is created, from translated texts and one example address. Each answer carries its format along,
 * so that the template can tell plain text from the two kinds of HTML. Once the element is in the
 * document, a class on the host marks it as ready.
 */
import { type AfterViewInit, Component, ElementRef, inject } from '@angular/core';
import type { SafeHtml } from '@angular/platform-browser';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { DomSanitizer } from '@core/singletons/angular';
import { CoreDom } from '@core/singletons/dom';
import { ModalController } from '@core/singletons/ionic';
import { Translate } from '@core/singletons/translate';
import { CoreLoginHelper, CoreLoginHelperProvider } from '../../services/login-helper';
import { EXAMPLE_HOST } from '../../services/example-site';

/**
 * Says how an answer has to be treated when shown. A text that sites can translate differently
 * must not be marked as written by the app.
 */
enum AnswerFormat {
    Text = 'text',
    /** Written by the app. */
    SafeHTML = 'safe-html',
    /** From a text that sites can change. */
    UnsafeHTML = 'unsafe-html',
}

interface Question {
    text: string;
    /**
     * A string, except for the answer that has been passed through the sanitizer's bypass.
     */
    answer: string | SafeHtml;
    format: AnswerFormat;
}

/** Answers what people ask who can't get to their site. */
@Component({
    selector: 'core-login-site-help',
    imports: [CoreFormatTextDirective, PAGE_PARTS],
    templateUrl: './site-help.html',
    styleUrl: './site-help.scss',
    host: { '[class.hydrated]': 'hydrated' },
})
export class CoreLoginSiteHelpComponent implements AfterViewInit {
    /** Until then the answers open and close without moving. */
    hydrated = false;

    /**
     * Templates reach only members of their component, so the enum is repeated as one.
     */
    protected readonly AnswerFormat = AnswerFormat;
    protected readonly questions = getQuestions();
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    async ngAfterViewInit(): Promise<void> {
        // The view being initialised doesn't mean that the element is attached yet, as the modal
        // may still be on its way.
        await CoreDom.waitToBeInDOM(this.element);
        this.hydrated = true;
    }

    async close(): Promise<void> {
        await ModalController.dismiss();
    }
}

function getQuestions(): Question[] {
    // Derives both keys from one word: "whichpassword" reads core.login.faqwhichpassword and
    // core.login.faqwhichpasswordanswer. A new question of this kind needs both texts.
    const ask = (key: string): Question => ({
        text: Translate.instant(`core.login.faq${key}`),
        answer: Translate.instant(`core.login.faq${key}answer`),
        format: AnswerFormat.Text,
    });

    // The order here is the order of the list. It has five questions where the site screen offers
    // a QR code, and four otherwise. The example address skips Angular's sanitizing, so nothing
    // but the app's own constants may go into it.
    return [
        ask('whatisaddress'),
        {
            text: Translate.instant('core.login.faqwhichpart'),
            answer: DomSanitizer.bypassSecurityTrustHtml(`https://<mark>${EXAMPLE_HOST}</mark>/course/view.php?id=2`),
            format: AnswerFormat.SafeHTML,
        },
        ...(CoreLoginHelper.displayQRInSiteScreen()
            ? [
                  {
                      text: Translate.instant('core.login.faqwhereisqrcode'),
                      answer: Translate.instant('core.login.faqwhereisqrcodeanswer', {
                          $image: CoreLoginHelperProvider.FAQ_QRCODE_IMAGE_HTML,
                      }),
                      format: AnswerFormat.UnsafeHTML,
                  },
              ]
            : []),
        ask('whichpassword'),
        ask('cannotconnect'),
    ];
}
