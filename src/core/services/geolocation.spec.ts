/*
 * Runs CoreGeolocation against a fake phone, position and platform that useApp provides as the
 * services it injects. A test sets the phone's status, the answers its user will give and whether
 * the location is on, then looks at how getCoordinates() ends and what it asked on the way. The
 * resume and pause subjects play the app coming back and going away.
 */
import { Subject } from 'rxjs';
import { CoreNativeGeolocation } from '@core/native/geolocation';
import { CorePermissions, PermissionStatus } from '@core/native/permissions';
import { useApp } from '../../testing/unit/app';
import { CoreGeolocation, CoreGeolocationErrorReason } from './geolocation';
import { CorePlatformService } from './platform';

const { DENIED_ALWAYS, DENIED_ONCE, GRANTED, GRANTED_WHEN_IN_USE, NOT_REQUESTED, RESTRICTED } = PermissionStatus;
const denied = { name: 'CoreGeolocationError', reason: CoreGeolocationErrorReason.PERMISSION_DENIED };
const notEnabled = { name: 'CoreGeolocationError', reason: CoreGeolocationErrorReason.LOCATION_NOT_ENABLED };

describe('the position of a phone', () => {
    const coords = { latitude: 41.4, longitude: 2.2, accuracy: 5 };
    const platform = { ios: false, isIOS: () => platform.ios, resume: new Subject<void>(), pause: new Subject<void>() };
    const position = { getCurrentPosition: vi.fn() };

    /** A phone whose user answers the questions in the given way. */
    const phone = {
        status: GRANTED,
        answers: [] as PermissionStatus[],
        enabled: true,
        getLocationStatus: async () => phone.status,
        requestLocation: vi.fn(async () => {
            // Each question uses up one answer; with none left, the status stays as it was.
            phone.status = phone.answers.shift() ?? phone.status;
            // The resume comes from a timer, so the code that awaits this promise goes on first
            // and can already be waiting for it.
            setTimeout(() => platform.resume.next());
        }),
        isLocationEnabled: async () => phone.enabled,
        openLocationSettings: vi.fn(),
    };

    useApp([
        { provide: CorePermissions, useValue: phone },
        { provide: CoreNativeGeolocation, useValue: position },
        { provide: CorePlatformService, useValue: platform },
    ]);

    beforeEach(() => {
        // Forgets the calls but keeps the implementations, so requestLocation still answers in the
        // next test.
        vi.clearAllMocks();
        Object.assign(phone, { status: GRANTED, answers: [], enabled: true });
        platform.ios = false;
        position.getCurrentPosition.mockResolvedValue({ coords });
    });

    it('comes without a question when everything is allowed', async () => {
        await expect(CoreGeolocation.getCoordinates()).resolves.toBe(coords);

        // Comparing the whole list of calls also proves that the position was read just once.
        expect(position.getCurrentPosition.mock.calls).toEqual([[{ enableHighAccuracy: true, timeout: 30000 }]]);
        expect(phone.requestLocation).not.toHaveBeenCalled();
        expect(phone.openLocationSettings).not.toHaveBeenCalled();
    });

    // A DENIED_ONCE at the start still allows a question, but as the answer it is final: the first
    // pass asks, the second refuses, which makes one question. DENIED_ALWAYS and RESTRICTED fail
    // without any.
    it.each([
        { status: NOT_REQUESTED, answers: [GRANTED_WHEN_IN_USE], questions: 1, allowed: true },
        { status: NOT_REQUESTED, answers: [DENIED_ONCE], questions: 1, allowed: false },
        { status: DENIED_ONCE, answers: [GRANTED], questions: 1, allowed: true },
        { status: DENIED_ONCE, answers: [DENIED_ONCE], questions: 1, allowed: false },
        { status: DENIED_ALWAYS, answers: [], questions: 0, allowed: false },
        { status: RESTRICTED, answers: [], questions: 0, allowed: false },
    ])('asks a user who $status and answers $answers', async ({ status, answers, questions, allowed }) => {
        Object.assign(phone, { status, answers });
        const coordinates = CoreGeolocation.getCoordinates();

        await (allowed ? expect(coordinates).resolves.toBe(coords) : expect(coordinates).rejects.toMatchObject(denied));
        expect(phone.requestLocation).toHaveBeenCalledTimes(questions);
    });

    it('sends the user to the settings when the location is off', async () => {
        phone.enabled = false;
        phone.openLocationSettings.mockImplementationOnce(() =>
            setTimeout(() => {
                // Has to happen before the resume, as the location is checked a second time once
                // the app is back.
                phone.enabled = true;
                platform.resume.next();
            }),
        );
        await expect(CoreGeolocation.getCoordinates()).resolves.toBe(coords);

        phone.enabled = false;
        // This time the user comes back without having switched it on.
        phone.openLocationSettings.mockImplementationOnce(() => setTimeout(() => platform.resume.next()));
        await expect(CoreGeolocation.getCoordinates()).rejects.toMatchObject(notEnabled);
    });

    it('gives up at once on iOS, which has no way to its settings', async () => {
        phone.enabled = false;
        platform.ios = true;

        await expect(CoreGeolocation.getCoordinates()).rejects.toMatchObject(notEnabled);
        expect(phone.openLocationSettings).not.toHaveBeenCalled();
    });

    it('stays silent when the phone is locked during the question on iOS', async () => {
        phone.status = NOT_REQUESTED;
        platform.ios = true;
        // The request never settles here, so just the pause can end the wait.
        phone.requestLocation.mockImplementationOnce(() => {
            setTimeout(() => platform.pause.next());

            return new Promise(() => undefined);
        });

        await expect(CoreGeolocation.getCoordinates()).rejects.toMatchObject({ name: 'CoreSilentError' });
        // The watch on the pause has to end together with the question.
        expect(platform.pause.observed).toBe(false);
    });

    it('passes failures on, but for a refusal', async () => {
        // The error carries the constant that its code is compared with. 3 is not 1, so the very
        // same object must come out, while code 1 below becomes a CoreGeolocationError.
        const timeout = { code: 3, PERMISSION_DENIED: 1 };
        position.getCurrentPosition.mockRejectedValueOnce(timeout);
        await expect(CoreGeolocation.getCoordinates()).rejects.toBe(timeout);

        position.getCurrentPosition.mockRejectedValueOnce({ code: 1, PERMISSION_DENIED: 1 });
        await expect(CoreGeolocation.getCoordinates()).rejects.toMatchObject(denied);
    });
});
