// @ts-nocheck
// The page by which the site itself plays a package. It tells an app around it what came of it.
(function () {
    var parameters = new URLSearchParams(location.search);
    var component = parameters.get('component');

    H5P.externalDispatcher.on('xAPI', function (event) {
        var statement = event.data.statement;
        var isPart = event.getVerifiedStatementValue(['context', 'contextActivities', 'parent']);

        if (component && !isPart && ['completed', 'answered'].includes(event.getVerb())) {
            var children = (this.getXAPIData && this.getXAPIData().children) || [];
            var statements = [statement].concat(
                children.map(function (child) {
                    return child.statement;
                }),
            );
            statements.forEach(function (one) {
                one.actor = H5PIntegration.agent;
            });
            parent.postMessage({ context: 'orvelaapp', action: 'xapi_post_statement', component, statements }, '*');
        }
    });
})();
