/*
 * Exchanges a username and password for a token and a private token. A request with appsitecheck
 * is answered before any credentials are looked at; others go through signIn, which throws the
 * first refusal that applies. serveToken then reshapes that error into the flat record of this
 * endpoint, with the message under "error".
 */
import { refusal } from '../kit/errors';
import { Interruption, withFaults } from '../kit/faults';
import { toErrorRecord } from '../kit/run';
import type { Exchange } from './exchange';

/** The web service that tokens are for. */
const SERVICE = 'orvela_mobile_app';

/** Gives the app a token in exchange for a name and a password. */
export async function serveToken(exchange: Exchange): Promise<void> {
    const parameters = await exchange.readParameters();

    try {
        exchange.sendJson(
            await withFaults(exchange.site.faults, 'login/token.php', async () =>
                parameters.appsitecheck ? { appsitecheck: 'ok' } : signIn(exchange, parameters),
            ),
        );
    } catch (error) {
        if (error instanceof Interruption) {
            throw error;
        }

        const { message, errorcode } = toErrorRecord(error);
        exchange.sendJson({ error: message, errorcode, stacktrace: null, debuginfo: null, reproductionlink: null });
    }
}

function signIn({ site }: Exchange, { username, password, service }: Record<string, unknown>): object {
    // Empty strings count as missing too. The password comparison below relies on this.
    if (!username || !password || !service) {
        throw refusal('missingparam', 'A required parameter (username, password or service) was missing');
    }
    if (service !== SERVICE) {
        throw refusal('servicenotavailable', 'Web service is not available (it doesn’t exist or might be disabled)');
    }

    // Input is trimmed and lowercased, so " Anna " looks for "anna".
    const user = site.users.first({ username: String(username).trim().toLowerCase() });

    // An unknown name gives undefined here, which never equals a password that has passed the
    // check above. All three cases share one answer, which doesn't tell them apart.
    if (user?.password !== password || user.suspended) {
        throw refusal('invalidlogin', 'Invalid login, please try again');
    }
    if (!user.confirmed) {
        throw refusal('usernotconfirmed', `You need to confirm your account. An email was sent to ${user.email}.`);
    }
    if (user.forcePasswordChange) {
        throw refusal('forcepasswordchangenotice', 'You must change your password to proceed.');
    }

    return { token: site.sessions.getToken(user), privatetoken: site.sessions.getPrivateToken(user) };
}
