/*
 * Lets a try of `connectFrame` run out, then answers for the old session and the new one, and
 * checks which port is taken and that the history has not grown.
 */
import { CoreConstants } from '@core/constants';
import { connectFrame } from './frame-connection';

it('takes no answer of a page that the next try has replaced, and makes no step on the way back of it', async () => {
    // A page that says nothing.
    const framesorigin = `${URL.createObjectURL(new Blob([], { type: 'text/html' }))}#`;
    // The # makes a fragment of what follows, such as "/host.html?a1b2.1", so the empty blob still
    // loads and the session can be read.
    vi.spyOn(CoreConstants.CONFIG, 'framesorigin', 'get').mockReturnValue(framesorigin);
    const frame = document.body.appendChild(document.createElement('iframe'));
    const steps = history.length;
    const { port1, port2 } = new MessageChannel();
    const getSession = (): string => frame.src.split('?')[1];
    // Origin and window are right in both answers, so only the session tells them apart.
    const answer = (session: string, port: MessagePort): boolean =>
        window.dispatchEvent(
            new MessageEvent('message', {
                ...{ origin: framesorigin, source: frame.contentWindow },
                ...{ data: { session, records: [] }, ports: [port] },
            }),
        );

    const connection = connectFrame(frame, 'a1b2', new AbortController().signal);
    const first = getSession();
    await vi.waitUntil(() => getSession() !== first, 5000);
    answer(first, port1);
    answer(getSession(), port2);

    expect((await connection).port).toBe(port2);
    expect(history.length).toBe(steps);
    frame.remove();
});
