#include "previews/Html.h"

#include "media/Img.h"
#include "previews/PageLinks.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

using HtmlTest = TestWorld;

TEST_F(HtmlTest, TextsAreEscapedOnceAndTheirBracesAreNoPlaceholders) {
    const QString hostile = R"("><script>{}</script>&amp;)";
    const Html inner = Html::Format("<b>{}</b>", hostile);
    EXPECT_EQ(Html::Format(R"(<p title="{}">{}{}</p>)", hostile, inner, 7).ToString(),
              R"(<p title="&quot;&gt;&lt;script&gt;{}&lt;/script&gt;&amp;amp;">)"
              R"(<b>&quot;&gt;&lt;script&gt;{}&lt;/script&gt;&amp;amp;</b>7</p>)");
}

TEST_F(HtmlTest, MarkupFromOutsideKeepsOnlyHarmlessTagsAndWebAddresses) {
    const std::pair<const char*, const char*> cases[] = {
        {"<P class=x onclick='go()'>A &amp; <B>b</B></P>", "<p>A &amp; <b>b</b></p>"},
        {"<ul><li>open<br/>", "<ul><li>open<br></li></ul>"},
        {"</p></div></main>x", " &lt;/main&gt;x"},
        {"<script>go()</script>", "&lt;script&gt;go()&lt;/script&gt;"},
        {"<!-- a --> 1 < 2 <b", "&lt;!-- a --&gt; 1 &lt; 2 &lt;b"},
        {"<a href='https://a.example/?x=1&amp;y=2' target=_top>a</a>",
         R"(<a href="https://a.example/?x=1&amp;y=2">a</a>)"},
        {R"x(<a href="javascript:go()">a</a><a href="#vl:Delete:">b</a><a href="file:///bin/sh">c</a>)x", "abc"},
        {R"(<img src='https://a.example/"onerror="go()' onerror=go()>)",
         R"x(<img src="https://a.example/%22onerror=%22go()" alt="">)x"},
        {R"(<img src="/pictures/Small/1"><img src="velmora://app/x"><img data-src="https://a.example/">)", ""},
    };
    for (const auto& [markup, expected] : cases)
        EXPECT_EQ(Html::Sanitized(markup).ToString().toStdString(), expected) << markup;
}

TEST_F(HtmlTest, PagesCanLoadOnlyCachedPicturesAndPageResources) {
    const QUuid id = QUuid::createUuid();
    const QString picture = QUrl(PageLinks::Picture(ImgSize::Large, id, DateTime::Now())).path();
    EXPECT_EQ(PageLinks::FindServedFile(picture), Img::GetFilePathForImage(ImgSize::Large, id, ImgType::jpg));
    EXPECT_EQ(PageLinks::FindServedFile("/charts/lib/a.js"), Env::GetResourcePath("charts/lib/a.js"));
    for (const char* path : {"/deployment.json", "/pages/../deployment.json", "/charts/lib/../../../x", "/etc/passwd",
                             "/pictures/Small/..", "/pictures/Small", ""})
        EXPECT_EQ(PageLinks::FindServedFile(path), "") << path;
}

} // namespace

} // namespace Velmora
